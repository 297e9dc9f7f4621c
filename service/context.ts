import type { ServiceAddresses } from './addresses';
import type { Received } from './received';
import type { SharedRecord } from './record';

/** What every server gets when it starts. */
export interface ServiceContext {
  readonly record: SharedRecord;
  readonly received: Received;
  /** Where the service can be reached. Known once it listens, so read it while answering. */
  readonly addresses: ServiceAddresses;
}
