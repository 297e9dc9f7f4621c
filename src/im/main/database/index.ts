import type { ServiceServer } from '@/framework/main/server';
import { MESSAGE_DATABASE, type MessageDatabase } from '../../common/database';
import { functions } from './functions';
import { DatabaseHost, type DatabaseOptions } from './host';
import type { Functions } from './protocol';

export type { DatabaseOptions } from './host';

/** Offers the message database to the windows. What it gives closes the database and ends its thread. */
export function registerMessageDatabase(
  server: Pick<ServiceServer, 'registerService'>,
  options: DatabaseOptions,
): () => Promise<void> {
  const host = new DatabaseHost(options);
  const names = Object.keys(functions) as (keyof Functions)[];
  const calls = Object.fromEntries(
    names.map((name) => [name, (...args: Parameters<Functions[typeof name]>) => host.call(name, ...args)]),
  ) as unknown as Functions; // The list of names is complete, which the compiler can't see.

  const service: MessageDatabase = {
    ...calls,
    init: (userId) => host.init(userId),
    close: () => host.close(),
    saveUser(user) {
      if (Number(user.siteId) !== -1) return calls.saveUser(user);
      const { countryCode, siteId } = options.ownSite();
      return calls.saveUser({ ...user, nationalCode: countryCode, siteId });
    },
  };
  server.registerService(MESSAGE_DATABASE, service);
  return () => host.end();
}
