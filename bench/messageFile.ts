import Driver from 'better-sqlite3-multiple-ciphers';
import type { MessageDatabase } from '../src/im/common/database';
import { registerMessageDatabase } from '../src/im/main/database';
import { databasePath } from '../src/im/main/database/files';
import { KeyStore } from '../src/platform/keystore/main/keyStore';

/** Makes keys that the bare driver can use too. */
class KnownKeys extends KeyStore {
  override randomBytes(count: number): string {
    return Buffer.alloc(count, 1).toString('base64');
  }
}
const KEY = `x${'01'.repeat(32)}`;

/** The message database's functions on the files of a folder, and what ends them. */
export function openMessages(folder: string): { database: MessageDatabase; end(): Promise<void> } {
  let database!: MessageDatabase;
  const end = registerMessageDatabase(
    { registerService: (_, service) => void (database = service as unknown as MessageDatabase) },
    {
      folder,
      keyStore: new KnownKeys(),
      keyServiceAccess: () => ({
        appId: '', accessToken: '', serCountry: '', baseUrl: '', reporterInstance: { report: () => undefined },
      }),
      ownSite: () => ({}),
    },
  );
  return { database, end };
}

/** The same file on the driver alone, with the same settings. */
export function openBare(folder: string, user: string): Driver.Database {
  const driver = new Driver(databasePath(folder, user));
  const settings = ["cipher = 'sqlcipher'", 'legacy = 3', `key = '${KEY}'`];
  for (const setting of [...settings, 'synchronous = NORMAL', 'wal_autocheckpoint = 16000', 'cache_size = -32000']) {
    driver.pragma(setting);
  }
  return driver;
}
