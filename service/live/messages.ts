import type { PhoneCommands } from '@/classroom/common/live';
import type { LiveNotice } from '@/platform/media/common/liveLine';
import { LIVE_CODE } from '@/platform/media/common/lives';
import { fieldsOf, list, text, WrongRequest } from '../checks';
import { Refusal } from '../refusal';
import { DONE, type Handlers } from './handling';
import type { Guest } from './joining';
import type { Place, Room } from './room';

const LONGEST_MESSAGE = 20_000;
/** What people can write. */
const LONGEST_TEXT = 1000;
/** What texts can carry that names somebody. */
const COMMANDS = Object.keys({ sendgift: 1, praisestudent: 1, modifyName: 1 } satisfies Record<keyof PhoneCommands, 1>);
/** The status with which the tutor lets nobody write. */
const MUTED = 2;

const isMuted = ({ states }: Room) => Object(fieldsOf(states.mutemessage).attr).status === MUTED;
/** Names change also while nobody may write. */
const isRenaming = ({ content, extras }: Record<string, unknown>) => !content && Object.keys(Object(extras)).join() === 'modifyName';

const refuse = (reason: string): never => {
  throw new Refusal(LIVE_CODE.FORBIDDEN, reason);
};

/** Under the names that the accounts have: nobody writes as somebody else, nor renames others. */
function underOwnName({ extras, ...message }: Record<string, unknown>, { room, place }: Guest): object {
  const nameOf = ({ participant }: Place) => participant.extensions._nickname_media_service_;
  const own = { userName: nameOf(place), uid: place.participant.participantId };
  const commands = Object.entries(Object(extras)).map(([name, value]) => {
    if (!COMMANDS.includes(name)) return [name, value];
    const details = fieldsOf(String(value));
    const praised = name === 'praisestudent' && room.ofUser(String(details.uid));
    return [name, JSON.stringify({ ...details, ...(praised ? { userName: nameOf(praised) } : own) })];
  });
  return { ...message, ...(extras !== undefined && { extras: Object.fromEntries(commands) }), fromNickName: own.userName };
}

function read({ room, place }: Guest, { id, targetId, content }: { id?: string; targetId?: string; content?: string }) {
  if (targetId !== room.id) throw new WrongRequest('There is no such chat room');
  return { msgId: text(id), sender: `${room.id}/${place.participant.participantId}`, content: text(content, LONGEST_MESSAGE) };
}

/** What people in a lesson send each other. */
export const messageHandlers: Handlers<'sendImMsg' | 'sendImCustomMsg' | 'sendAppDataReq'> = {
  sendImMsg(guest, message) {
    const { room, place } = guest;
    const { content, ...about } = read(guest, message);
    const written = fieldsOf(content);
    if (!place.isTutor && isMuted(room) && !isRenaming(written)) refuse('Students may not write');
    if (String(written.content ?? '').length > LONGEST_TEXT || !place.says(content)) refuse('Nobody can write so much');
    if (room.isNew(about.msgId)) room.tell(['onImTextMessage', { ...about, body: JSON.stringify(underOwnName(written, guest)) }], place);
    return DONE;
  },
  sendImCustomMsg(guest, message) {
    const { room, place } = guest;
    const custom = read(guest, message);
    if (!place.says(custom.content)) refuse('Nobody can write so much');
    if (room.isNew(custom.msgId)) room.tell(['onImCustomMessage', custom], place);
    return DONE;
  },
  sendAppDataReq({ room, place }, { msgId, targetParticipants, data }) {
    const wanted = new Set(list(targetParticipants).map((target) => text(Object(target).participantId)));
    const receivers = room.places.filter((each) => wanted.has(each.participant.participantId) && (place.isTutor || each.isTutor));
    const { participantId } = place.participant;
    const sentAt = performance.now();
    const content = {
      data: text(data, LONGEST_MESSAGE),
      sendFrom: { participantId },
      /** Read whenever it goes out: whoever is away gets it later. */
      get late() {
        return Math.trunc((performance.now() - sentAt) / 1000) || undefined;
      },
    };
    const notice: LiveNotice = ['onAppDataNotify', content];
    if (!receivers.length) refuse('Nobody is there whom this may reach');
    if (!place.says(data ?? '')) refuse('Nobody can write so much');
    if (room.isNew(text(msgId))) for (const receiver of receivers) receiver.hear(notice);
    return DONE;
  },
};
