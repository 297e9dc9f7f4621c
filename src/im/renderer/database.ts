import { scopedLogger } from '@/framework/common/logger';
import type { Remote } from '@/framework/common/service';
import type { MessageDatabase } from '../common/database';

const log = scopedLogger('renderer/index', 'imsns');

/** The user for whom something was asked has signed out meanwhile. */
export class SignedOut extends Error {
  override readonly name = 'AbortError';

  constructor() {
    super('The user has signed out meanwhile');
  }
}

/** For work that no person has started. What a session leaves undone at its end is no fault. */
export async function quietly(work: Promise<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    if (!(error instanceof SignedOut)) log.error('Messaging:', error);
  }
}

/** Ends as the work does, but with `SignedOut` when another user is signed in by then, or nobody. */
export async function forSameUser<T>(userId: () => unknown, work: () => Promise<T>): Promise<T> {
  const asking = userId();
  const [outcome] = await Promise.allSettled([work()]);
  if (userId() !== asking) throw new SignedOut();
  if (outcome.status === 'rejected') throw outcome.reason;
  return outcome.value;
}

/** A reply is known by the name of its call: queries give lists, and nothing else does. */
type NamedByReply = {
  [Name in keyof MessageDatabase]: (...args: never[]) => Promise<Name extends `query${string}` ? unknown[] : string | object | void>;
};

/**
 * The controller's message database for a page. A call whose user has signed out meanwhile fails with `SignedOut`, so
 * that what follows it never runs for somebody else.
 */
export function messageDatabase(service: Remote<MessageDatabase>, userId: () => unknown): MessageDatabase {
  const calls = service as unknown as Record<string, (...args: unknown[]) => Promise<unknown[]>>;
  // Every member is a function, made from its name. A list is the reply itself.
  return new Proxy({} as MessageDatabase satisfies NamedByReply, {
    get: (_, name: string) =>
      name === 'then'
        ? undefined
        : async (...args: unknown[]) => {
            const reply = await forSameUser(userId, () => calls[name]!(...args));
            return name.startsWith('query') ? reply : reply[0];
          },
  });
}
