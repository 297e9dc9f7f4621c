import { channel } from '@/platform/runtime/common/channel';
import { trimmed } from '@/platform/runtime/common/wire';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { scopedLogger } from '../common/logger';
import {
  asList,
  noticeChannel,
  type Remote,
  type ServiceHeader,
  type ServiceKey,
  type ServiceMessage,
} from '../common/service';

const log = scopedLogger('client');

type Handler = (...args: unknown[]) => void;

/** Reaches the controller's services as if they were local objects whose calls give promises. */
export class ServiceClient {
  private lastRequestId = 0;
  private readonly services = new Map<string, object>();
  private readonly handlers = new Map<string, Set<Handler>>();
  private page?: PageRuntime;

  connect(page: PageRuntime): void {
    this.page = page;
  }

  getService<S>(key: ServiceKey<S> | string): Remote<S> {
    const name = typeof key === 'string' ? key : key.name;
    let service = this.services.get(name);
    if (!service) {
      const members = Object.create(null) as Record<string, unknown>;
      service = new Proxy(members, { get: (_, member) => this.member(name, members, member) });
      this.services.set(name, service);
    }
    return service as Remote<S>;
  }

  private member(service: string, members: Record<string, unknown>, name: string | symbol): unknown {
    // With a "then" the service would pass for a promise wherever it is awaited or returned.
    if (typeof name === 'symbol' || name === 'then') return undefined;
    return (members[name] ??= /^on[A-Z]/.test(name)
      ? (handler: Handler) => this.subscribe(service, name, handler)
      : (...args: unknown[]) => this.send([service, this.lastRequestId++, 'invoke', name], trimmed(args)).then(asList));
  }

  private subscribe(service: string, event: string, handler: Handler): void {
    const key = `${service}:${event}`;
    const known = this.handlers.get(key);
    if (known) {
      known.add(handler);
      return;
    }
    const handlers = new Set([handler]);
    this.handlers.set(key, handlers);
    const header: ServiceHeader = [service, this.lastRequestId++, 'event', event];
    const end = this.line.on(channel<[ServiceMessage]>(noticeChannel(header)), ([, body = []]) => {
      for (const each of handlers) {
        try {
          each(...asList(body));
        } catch (error) {
          log.error(`A handler of ${service}.${event} failed:`, error);
        }
      }
    });
    this.send(header).catch((error: unknown) => {
      log.error(`${service}.${event} can't be heard:`, error);
      end();
      this.handlers.delete(key);
    });
  }

  private send(header: ServiceHeader, body?: unknown[]): Promise<unknown> {
    return this.line.ask(channel<[ServiceMessage], unknown>(header[0]), [header, body]);
  }

  private get line(): PageRuntime {
    if (!this.page) throw new Error('Services can be used after startFramework');
    return this.page;
  }
}

export const client = new ServiceClient();
