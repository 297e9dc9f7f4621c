import { SEND_MSG_STATUS } from '../../common/messageValues';
import type { ChatMessage } from '../store';
import { markTimeLines } from './timeLines';

const TIPS: readonly (number | null)[] = [SEND_MSG_STATUS.GROUP_ENCRYPT_TIP, SEND_MSG_STATUS.GLOBAL_GROUP_TIP];
/** Minutes without a message after which the next one bears its time. */
const QUIET = 5;

export interface Line {
  message: ChatMessage;
  /** When it came, where that is to be shown. */
  time: string;
}

/**
 * The messages of a chat as its page shows them: the standing tips first, each once, then all others. `timed` holds those
 * that have borne their time before: they go on bearing it, so that nothing moves when older ones come.
 */
export function linesOf(messages: readonly ChatMessage[], timed: WeakSet<ChatMessage>, now?: Date): Line[] {
  const tips = TIPS.flatMap((tip) => messages.find(({ send_msg_status }) => send_msg_status === tip) ?? []);
  const drawn = tips.length ? [...tips, ...messages.filter(({ send_msg_status }) => !TIPS.includes(send_msg_status))] : messages;
  // A tip is often written later than what stands below it.
  const earliest = Math.min(...drawn.slice(0, tips.length + 1).map(({ msg_date }) => msg_date ?? Infinity));
  const dated = drawn.map((message, at) => ({
    msg_date: at < tips.length ? earliest : message.msg_date,
    isShowTimeLine: timed.has(message),
  }));
  let last = '';
  return markTimeLines(dated, QUIET, now).map(({ isShowTimeLine, showTime }, at) => {
    const message = drawn[at]!;
    if (isShowTimeLine) timed.add(message);
    // The first message has borne its time before the tips came, whose time is the same.
    const time = isShowTimeLine && showTime !== last ? showTime : '';
    last = time || last;
    return { message, time };
  });
}
