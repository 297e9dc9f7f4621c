export interface ConferenceOptions {
  /** Older clients are refused. */
  lowestVersion: string;
  /** Devices that a meeting takes. */
  places: number;
  /** Devices that may be heard and seen at a time. */
  speakers: number;
}

/** What tests can make of meetings. */
export class MeetingControl {
  /** For the server. */
  readonly options: ConferenceOptions = { lowestVersion: '1.0', places: 100, speakers: 50 };

  /** What the server asks of clients from now on. */
  setOptions(options: Partial<ConferenceOptions>): void {
    Object.assign(this.options, options);
  }
}
