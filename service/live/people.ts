import { LIVE_ROLE } from '@/platform/media/common/lives';
import { number } from '../checks';
import { DONE, type Handlers } from './handling';
import type { Room } from './room';

const presentIn = ({ places }: Room) => places.filter(({ isAway }) => !isAway).map(({ participant }) => participant);

/** Who is there. */
export const peopleHandlers: Handlers<'getUserList' | 'getLiveUserList'> = {
  getUserList({ room }, { pageSize, cursor }) {
    // Places are numbered in the order of joining.
    const others = presentIn(room).filter(({ mediaUid }) => mediaUid > Number(cursor || 0));
    const participants = others.slice(0, number(pageSize));
    const isLast = participants.length === others.length;
    return { ...DONE, result: { participants, ...(!isLast && { cursor: String(participants.at(-1)?.mediaUid ?? cursor) }) } };
  },
  getLiveUserList({ room }, { pageSize }) {
    const onStage = presentIn(room).filter(({ businessRole }) => businessRole !== LIVE_ROLE.CDN_AUDIENCE);
    return { ...DONE, result: { participants: onStage.slice(0, number(pageSize)) } };
  },
};
