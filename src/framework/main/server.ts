import { channel, type Channel } from '@/platform/runtime/common/channel';
import { RuntimeError } from '@/platform/runtime/common/wire';
import type { Messages, Page } from '@/platform/runtime/main/types';
import { EventEmitter } from '../common/events';
import { scopedLogger } from '../common/logger';
import { asList, noticeChannel, type Rights, type ServiceHeader, type ServiceKey, type ServiceMessage } from '../common/service';

const log = scopedLogger('server');

interface Subscriber {
  page: Page;
  channel: Channel<[ServiceMessage], unknown>;
  header: ServiceHeader;
}

interface Registration {
  service: object;
  /** By member: the kinds of window that may use it. */
  rights: Map<string, readonly string[]>;
  events: Map<string, EventEmitter>;
  /** By event, then by window, in the order in which the windows came. */
  subscribers: Map<string, Map<number, Subscriber>>;
}

/**
 * Offers objects of the controller to the windows that their keys name. Services may be registered before the windows
 * can be reached.
 */
export class ServiceServer {
  private readonly registrations = new Map<string, Registration>();
  private messages?: Messages;

  connect(messages: Messages): void {
    this.messages = messages;
    for (const [name, registration] of this.registrations) this.registerChannel(name, registration);
  }

  registerService<S extends object>({ name, rights }: ServiceKey<S>, service: S): void {
    if (!service) throw new Error('Service can not be null');
    const registration: Registration = {
      service,
      rights: byMember(service, rights),
      events: eventsOf(service),
      subscribers: new Map(),
    };
    this.registrations.set(name, registration);
    this.registerChannel(name, registration);
  }

  private registerChannel(name: string, registration: Registration): void {
    const { service, rights } = registration;
    const windows = [...rights.values()].flat();
    this.messages?.answer(channel<[message: unknown], unknown>(name, windows), async (page, message) => {
      const [header, body] = parse(message);
      const [, , type, member] = header;
      if (!rights.get(member)?.includes(page.kind)) {
        log.warn(`refused ${name}.${JSON.stringify(member)?.slice(0, 100)} to window ${page.id} (${page.kind})`);
        throw new RuntimeError(`"${name}" offers this page no such thing.`, 'REFUSED');
      }
      if (type === 'event') return subscribe(registration, header, page);
      try {
        return await Reflect.apply(Reflect.get(service, member) as () => unknown, service, asList(body));
      } catch (error) {
        log.error(`${name}.${member} failed:`, error);
        throw error;
      }
    });
  }
}

function parse(message: unknown): ServiceMessage {
  if (!Array.isArray(message)) throw new Error('The request is not an array');
  const [header, body] = message as unknown[];
  if (!Array.isArray(header) || header.length < 4) throw new Error('The request header is not an array');
  return [header as ServiceHeader, body];
}

function byMember<S extends object>(service: S, rights: Rights<S> = []): Registration['rights'] {
  const entries = Array.isArray(rights) ? Object.keys(service).map((member) => [member, rights]) : Object.entries(rights);
  return new Map(entries as [string, readonly string[]][]);
}

function subscribe({ events, subscribers }: Registration, header: ServiceHeader, page: Page): void {
  const event = header[3];
  let windows = subscribers.get(event);
  if (!windows) {
    const emitter = events.get(event);
    if (!emitter) throw new Error(`Event not found:${event}`);
    const table = new Map<number, Subscriber>();
    emitter.on('event', (...args: unknown[]) => table.forEach((subscriber) => notify(subscriber, args)));
    subscribers.set(event, (windows = table));
  }
  const table = windows;
  if (!table.has(page.id)) page.window.once('closed', () => table.delete(page.id));
  table.set(page.id, { page, channel: channel(noticeChannel(header)), header });
}

/** One window that can't be reached keeps no other from its notice. */
function notify({ page, channel, header }: Subscriber, args: unknown[]): void {
  try {
    page.send(channel, [header, args]);
  } catch (error) {
    log.warn(`Window ${page.id} did not get ${header[0]}.${header[3]}:`, error);
  }
}

/** Looks at the object's own properties and those of its class; a computed one is read this once. */
function eventsOf(service: object): Map<string, EventEmitter> {
  const names = [service, Object.getPrototypeOf(service) as object].flatMap((owner) => Object.getOwnPropertyNames(owner));
  const events = new Map<string, EventEmitter>();
  for (const name of names.filter((each) => /^on[A-Z]/.test(each))) {
    const value: unknown = Reflect.get(service, name);
    if (value instanceof EventEmitter) events.set(name, value);
  }
  return events;
}

export const server = new ServiceServer();
