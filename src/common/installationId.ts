import { stateStore } from '@/framework/common/stores';

declare module '@/framework/common/stores' {
  interface StateValues {
    /** Tells this installation's client from the person's other devices in a meeting or lesson. */
    'my.deviceId': string;
  }
}

/** Made once for each installation. */
export function getInstallationId(): string {
  const known = stateStore().getItem('my.deviceId');
  if (known) return known;
  const id = btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(32))));
  stateStore().setItem('my.deviceId', id, true);
  return id;
}
