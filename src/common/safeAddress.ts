import { sysConfig } from './sysConfig';

/** Whether an address from outside leads to a public server, to which the way is safe; the local service counts as one. */
export function isSafeAddress(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, origin } = new URL(address);
  return protocol === 'https:' || origin === sysConfig.localService;
}
