import { createBroker, createClient, defineInterface } from 'dbus-native';
import { expect, test, vi } from 'vitest';
import { showInFolder } from './external';

test.runIf(process.platform === 'linux')('a file is shown by the desktop’s file manager', async () => {
  const broker = createBroker();
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', await new Promise<string>((resolve) => broker.listen((_error, at) => resolve(at))));
  const bus = createClient();
  const shown: string[] = [];
  const ShowItems = { in: { addresses: 'as', start: 's' }, handler: ({ addresses }: { addresses: string[] }) => void shown.push(...addresses) };
  const manager = defineInterface({ name: 'org.freedesktop.FileManager1', methods: { ShowItems } });
  await bus.export('/org/freedesktop/FileManager1', manager);
  await bus.ownName(manager.name);
  await showInFolder('/tmp/a b.pdf');
  expect(shown).toEqual(['file:///tmp/a%20b.pdf']);
  await bus.close();
  await new Promise<void>((resolve) => broker.close(resolve));
  vi.unstubAllEnvs();
});
