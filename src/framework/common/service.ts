import type { EventEmitter, ServiceEvent } from './events';

/**
 * A service of the controller: written once as an interface whose functions
 * are its methods and whose properties named `on…` are its events. The key
 * keeps its name, its type and who may use it together; the server, the
 * client and the injector take them from there.
 */
export interface ServiceKey<S> {
  readonly name: string;
  /** Absent where the service stays within its process. */
  readonly rights?: Rights<S>;
  /** Never set: carries the type. */
  readonly type?: S;
}

/**
 * The kinds of window that may use a service. One list stands for everything that the service object itself holds, and
 * suits an object made for the windows; the methods of a class are named one by one.
 */
export type Rights<S> = readonly string[] | { readonly [Member in keyof Remote<S>]: readonly string[] };

export function serviceKey<S>(name: string, rights?: Rights<S>): ServiceKey<S> {
  return { name, rights };
}

/** A reply arrives as a list: a method's list as it is, anything else as its only element. */
export type ReplyList<R> = Awaited<R> extends readonly unknown[] ? Awaited<R> : [Awaited<R>];

type Method = (...args: never[]) => unknown;

/** A service as a page sees it. */
export type Remote<S> = {
  readonly [K in keyof S as S[K] extends Method | EventEmitter<'event'> ? K : never]: S[K] extends (
    ...args: infer Args
  ) => infer R
    ? (...args: Args) => Promise<ReplyList<R>>
    : S[K] extends ServiceEvent<infer Args>
      ? (handler: (...args: Args) => void) => void
      : never;
};

/** What a call or a subscription is about; the id is unique within the window that sent it. */
export type ServiceHeader = [channelName: string, id: number, type: 'invoke' | 'event', name: string];

/**
 * The envelope of every message between a window and a service. Calls and subscriptions travel on the channel named
 * after the service; the runtime takes the reply back to its caller.
 */
export type ServiceMessage = [header: ServiceHeader, body?: unknown];

export function noticeChannel([service, id, , event]: ServiceHeader): string {
  return `${service}:${event}:${id}`;
}

/** Whatever arrives is read as a list. */
export function asList(body: unknown): unknown[] {
  return Array.isArray(body) ? body : [body];
}
