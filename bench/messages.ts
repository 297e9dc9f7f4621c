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
  meeting: { conferenceId: string; code: string; hostCode: string };
}

/** What the pages of the lesson's measures need. */
export interface LiveMeasure {
  /** The live server's address. */
  server: string;
  accessToken: string;
  roomId: string;
  /** Where a tutor's camera goes. */
  push: string;
  /** A WebSocket whose packets are passed on, as they are, to who asks at the same address by HTTP. */
  relay: string;
}

/** Where students see that camera; there as soon as it is on air. */
export const PLAY_ADDRESS = channel<[], string>('bench-play-address', MAIN_WINDOW);
