import { serviceKey } from '@/framework/common/service';
import { MAIN_WINDOW } from '@/framework/common/windows';
import { channel } from '@/platform/runtime/common/channel';

/** What a page has measured. */
export const RESULT = channel<[values: Record<string, number>]>('bench-result', MAIN_WINDOW);

/** The least that a service can do. */
export const ECHO = serviceKey<{ echo(text: string): string }>('bench-echo', MAIN_WINDOW);

/** What the page of the meeting's measure needs. */
export interface MeetingMeasure {
  /** The meeting server's address. */
  server: string;
  /** A WebSocket that sends back what it gets. */
  relay: string;
  people: { userId: string; accessToken: string }[];
  meeting: { conferenceId: string; code: string };
}
