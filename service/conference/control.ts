export interface ConferenceOptions {
  /** Older clients are refused. */
  lowestVersion: string;
  /** Devices that a meeting takes. */
  places: number;
}

/** What tests can make of meetings. */
export class MeetingControl {
  /** For the server. */
  readonly options: ConferenceOptions = { lowestVersion: '1.0', places: 100 };

  /** What the server asks of clients from now on. */
  setOptions(options: Partial<ConferenceOptions>): void {
    Object.assign(this.options, options);
  }
}
