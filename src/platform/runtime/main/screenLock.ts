import type { Dispose, RuntimeLog } from './types';

/**
 * Tells when the screen is locked and unlocked, as Linux desktops say it on the session bus: each under a name of its own
 * ("org.gnome.ScreenSaver"), all with the same signal.
 */
export function watchScreenLock(changed: (isLocked: boolean) => void, log: RuntimeLog): Dispose {
  const opening = open(changed, log);
  opening.catch((error: Error) => log.warn('nobody tells of a locked screen:', error.message));
  return () => void opening.then((bus) => bus.close()).catch(() => undefined);
}

async function open(changed: (isLocked: boolean) => void, log: RuntimeLog) {
  const { createClient, messageType } = await import('dbus-native');
  const bus = createClient();
  bus.connection.on('error', (error) => log.warn('session bus:', error.message));
  bus.connection.on('message', ({ type, interface: sender = '', member, body = [] }) => {
    if (type !== messageType.signal || member !== 'ActiveChanged' || !/\.screensaver$/i.test(sender)) return;
    changed(body[0] === true);
  });
  await bus.addMatch("type='signal',member='ActiveChanged'");
  return bus;
}
