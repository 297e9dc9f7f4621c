import type { Flag } from '@/platform/media/common/meetings';

export interface ConferenceOptions {
  /** Older clients are refused. */
  lowestVersion: string;
  /** Devices that a meeting takes. */
  places: number;
  /** Devices that may be heard and seen at a time. */
  speakers: number;
  /** What pages are to take the media engine for: 1 the one of their own, 0 another, which reports otherwise. */
  mediaProvider: Flag;
}

/** What tests can make of meetings. */
export class MeetingControl {
  /** For the server. */
  readonly options: ConferenceOptions = { lowestVersion: '1.0', places: 100, speakers: 50, mediaProvider: 1 };

  /** What the server asks of clients from now on. */
  setOptions(options: Partial<ConferenceOptions>): void {
    Object.assign(this.options, options);
  }
}
