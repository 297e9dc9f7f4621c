import { EventEmitter } from 'eventemitter3';
import { scopedLogger } from './logger';

export { EventEmitter };

/**
 * The events of the process bus with their arguments. Who raises an event adds it:
 * `declare module '@/framework/common/events' { interface BusEvents { 'my-event': [text: string] } }`
 */
export interface BusEvents {
  /** Raised in a window once somebody is signed in there. */
  'orvane-login': [];
  'orvane-logout': [];
  'orvane-refreshToken': [];
  'orvane-loginSns': [];
  'orvane-localeChage': [];
  'get-analytics-switch': [];
}

export type EventBus = EventEmitter<BusEvents>;

/** The bus of this process. */
export const eventBus: EventBus = new EventEmitter();

/** An event that a service offers to the windows: `readonly onLogin: ServiceEvent<[code: number]>`. */
export interface ServiceEvent<Args extends unknown[] = []> extends EventEmitter<'event'> {
  /** Never set: carries the type. */
  readonly args?: Args;
}

const log = scopedLogger('events');

/** Offers one event of a bus as an event of a service. */
export function attach<E extends keyof BusEvents>(emitter: EventBus, event: E): ServiceEvent<BusEvents[E]> {
  const attached: ServiceEvent<BusEvents[E]> = new EventEmitter<'event'>();
  emitter.on(event, (...args: unknown[]) => {
    log.info(`EventHandler: ${event}`);
    attached.emit('event', ...args);
  });
  return attached;
}
