import { EventEmitter } from 'eventemitter3';
import { scopedLogger } from './logger';

export { EventEmitter };

/**
 * The events of the process bus with their arguments. Who raises an event adds it, in
 * `src/common/offers` if another feature hears it:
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

type BusEvent = keyof BusEvents;
export type Listener<E extends BusEvent> = EventEmitter.EventListener<BusEvents, E>;

const log = scopedLogger('events');

/** Unlike in its base, a listener that fails keeps no other from the event, and doesn't disturb who raised it. */
export class EventBus extends EventEmitter<BusEvents> {
  override emit<E extends BusEvent>(event: E, ...args: Parameters<Listener<E>>): boolean {
    const listeners = this.listeners(event);
    for (const listener of listeners) {
      try {
        listener(...args);
      } catch (error) {
        log.error(`A listener of ${event} failed:`, error);
      }
    }
    return listeners.length > 0;
  }

  override once<E extends BusEvent>(event: E, listener: Listener<E>): this {
    const first = ((...args: Parameters<Listener<E>>) => {
      this.off(event, first);
      listener(...args);
    }) as Listener<E>;
    return this.on(event, first);
  }
}

/** The bus of this process. */
export const eventBus = new EventBus();

/** An event that a service offers to the windows: `readonly onLogin: ServiceEvent<[code: number]>`. */
export interface ServiceEvent<Args extends unknown[] = []> extends EventEmitter<'event'> {
  /** Never set: carries the type. */
  readonly args?: Args;
}

/** Offers one event of a bus as an event of a service. */
export function attach<E extends keyof BusEvents>(emitter: EventBus, event: E): ServiceEvent<BusEvents[E]> {
  const attached: ServiceEvent<BusEvents[E]> = new EventEmitter<'event'>();
  emitter.on(event, (...args: unknown[]) => {
    log.info(`EventHandler: ${event}`);
    attached.emit('event', ...args);
  });
  return attached;
}
