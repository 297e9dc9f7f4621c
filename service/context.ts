import type { ServiceAddresses } from '@/common/serviceAddresses';
import type { Received } from './received';
import type { SharedRecord } from './record';
import type { Relay } from './relay';
import type { Turns } from './turns';

/** What every server gets when it starts. */
export interface ServiceContext {
  readonly record: SharedRecord;
  readonly received: Received;
  /** Where the service can be reached. Known once it listens, so read it while answering. */
  readonly addresses: ServiceAddresses;
  /** For plain requests. */
  readonly turns: Turns;
  /** For connections that stay: what a client fetches by itself keeps nobody from writing or speaking. */
  readonly lineTurns: Turns;
  /** Without one, people in different networks may not see each other. */
  readonly relay?: Relay;
}
