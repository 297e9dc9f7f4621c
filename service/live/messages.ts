import type { LiveNotice } from '@/platform/media/common/liveLine';
import { LIVE_CODE } from '@/platform/media/common/lives';
import { fieldsOf, list, text, WrongRequest } from '../checks';
import { Refusal } from '../refusal';
import { DONE, type Handlers } from './handling';
import type { Guest } from './joining';
import type { Room } from './room';

const LONGEST_MESSAGE = 20_000;
/** The status with which the tutor lets nobody write. */
const MUTED = 2;

const isMuted = ({ states }: Room) => Object(fieldsOf(states.mutemessage).attr).status === MUTED;
/** Names change also while nobody may write. */
function isRenaming(body: string): boolean {
  const { content, extras } = fieldsOf(body);
  return !content && Object.keys(Object(extras)).join() === 'modifyName';
}

function read({ room, place }: Guest, { id, targetId, content }: { id?: string; targetId?: string; content?: string }) {
  if (targetId !== room.id) throw new WrongRequest('There is no such chat room');
  return { msgId: text(id), sender: `${room.id}/${place.participant.participantId}`, content: text(content, LONGEST_MESSAGE) };
}

/** What people in a lesson send each other. */
export const messageHandlers: Handlers<'sendImMsg' | 'sendImCustomMsg' | 'sendAppDataReq'> = {
  sendImMsg(guest, message) {
    const { room, place } = guest;
    const { content: body, ...about } = read(guest, message);
    if (!place.isTutor && isMuted(room) && !isRenaming(body)) throw new Refusal(LIVE_CODE.FORBIDDEN, 'Students may not write');
    if (room.isNew(about.msgId)) room.tell(['onImTextMessage', { ...about, body }], place);
    return DONE;
  },
  sendImCustomMsg(guest, message) {
    const { room, place } = guest;
    const custom = read(guest, message);
    if (room.isNew(custom.msgId)) room.tell(['onImCustomMessage', custom], place);
    return DONE;
  },
  sendAppDataReq({ room, place }, { msgId, targetParticipants, data }) {
    const wanted = new Set(list(targetParticipants).map((target) => text(Object(target).participantId)));
    const receivers = room.places.filter((each) => wanted.has(each.participant.participantId) && (place.isTutor || each.isTutor));
    const { participantId } = place.participant;
    const notice: LiveNotice = ['onAppDataNotify', { data: text(data, LONGEST_MESSAGE), sendFrom: { participantId } }];
    if (!receivers.length) throw new Refusal(LIVE_CODE.FORBIDDEN, 'Nobody is there whom this may reach');
    if (room.isNew(text(msgId))) for (const receiver of receivers) receiver.hear(notice);
    return DONE;
  },
};
