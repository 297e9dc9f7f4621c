import { i18n } from '@/langs';

const MINUTE = 60_000;

/** When a message came, as its chat shows it. */
export function formatMessageTime(date: Date | number | string, now = new Date()): string {
  const time = new Date(date);
  const two = (value: number) => String(value).padStart(2, '0');
  const clock = `${two(time.getHours())}:${two(time.getMinutes())}`;
  const day = `${two(time.getMonth() + 1)}/${two(time.getDate())}`;
  const midnight = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days);
  if (time >= midnight(0)) return clock;
  if (time >= midnight(-1)) return `${i18n.t('IM_MODULE.OV_Yestoday')} ${clock}`;
  if (time.getFullYear() === now.getFullYear()) return `${day} ${clock}`;
  return `${time.getFullYear()}/${day} ${clock}`;
}

interface Dated {
  msg_date?: number | string | null;
  isShowTimeLine?: boolean;
}
export type TimeMarked<Message> = Message & { showTime: string; timeStamp: number; isShowTimeLine?: boolean };

/** Copies of the messages, oldest first, with their times; some bear a time line, at least so many minutes apart. */
export function markTimeLines<Message extends Dated>(
  messages: readonly Message[],
  minutes: number,
  now?: Date,
): TimeMarked<Message>[] {
  const apart = minutes * MINUTE;
  const marked: TimeMarked<Message>[] = messages.map((message) => ({
    ...message,
    showTime: message.msg_date ? formatMessageTime(message.msg_date, now) : '',
    timeStamp: message.msg_date ? new Date(message.msg_date).getTime() : 0,
  }));
  /** For each message the nearest later one that bears a line already. */
  const nextLine: (number | undefined)[] = [];
  for (let at = marked.length - 1, next: number | undefined; at >= 0; at--) {
    nextLine[at] = next;
    if (marked[at]!.isShowTimeLine && marked[at]!.timeStamp) next = marked[at]!.timeStamp;
  }
  let last: number | undefined;
  marked.forEach((message, at) => {
    const { timeStamp } = message;
    if (!timeStamp) return;
    const next = nextLine[at];
    message.isShowTimeLine ||=
      at === 0 ||
      ((last === undefined || timeStamp - last >= apart) && (next === undefined || next - timeStamp >= apart));
    if (message.isShowTimeLine) last = timeStamp;
  });
  return marked;
}
