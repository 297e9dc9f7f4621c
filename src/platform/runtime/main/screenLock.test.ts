import { createBroker, createClient } from 'dbus-native';
import { expect, it, vi } from 'vitest';
import { watchScreenLock } from './screenLock';

it('hears whichever desktop locks the screen, until it is enough', async () => {
  const broker = createBroker();
  const address = await new Promise<string>((resolve) => broker.listen((_error, at) => resolve(at)));
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address);
  const desktop = createClient();
  const changed = vi.fn();
  const end = watchScreenLock(changed, { info: vi.fn(), warn: vi.fn(), error: vi.fn() });
  const say = (name: string, path: string, isLocked: boolean) =>
    desktop.sendSignal(path, name, 'ActiveChanged', 'b', [isLocked]);

  await vi.waitFor(() => {
    say('org.gnome.ScreenSaver', '/org/gnome/ScreenSaver', true);
    expect(changed).toHaveBeenLastCalledWith(true);
  });
  say('org.example.Lamp', '/lamp', false);
  say('org.freedesktop.ScreenSaver', '/ScreenSaver', true);
  say('org.freedesktop.ScreenSaver', '/ScreenSaver', false);
  await vi.waitFor(() => expect(changed).toHaveBeenLastCalledWith(false));
  expect(changed.mock.calls.filter(([isLocked]) => !isLocked)).toHaveLength(1);

  end();
  await desktop.close();
  await new Promise<void>((resolve) => broker.close(resolve));
  vi.unstubAllEnvs();
});
