import { LIVE_CODE } from '@/platform/media/common/lives';
import { text, WrongRequest } from '../checks';
import { Refusal } from '../refusal';
import { DONE, type Handlers } from './handling';
import type { Guest } from './joining';
import type { Room } from './room';

const LONGEST_MESSAGE = 20_000;
/** The status with which the tutor lets nobody write. */
const MUTED = 2;

function fieldsOf(json = ''): Record<string, unknown> {
  try {
    return Object(JSON.parse(json));
  } catch {
    return {};
  }
}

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
export const messageHandlers: Handlers<'sendImMsg' | 'sendImCustomMsg'> = {
  sendImMsg(guest, message) {
    const { room, place } = guest;
    const { content: body, ...about } = read(guest, message);
    if (!place.isTutor && isMuted(room) && !isRenaming(body)) throw new Refusal(LIVE_CODE.FORBIDDEN, 'Students may not write');
    room.pass(['onImTextMessage', { ...about, body }], place);
    return DONE;
  },
  sendImCustomMsg(guest, message) {
    guest.room.pass(['onImCustomMessage', read(guest, message)], guest.place);
    return DONE;
  },
};
