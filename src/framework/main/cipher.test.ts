import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { keyStore } from '@/platform/keystore/main/keyStore';
import { keepKeyIn, tranDecrypt, tranEncrypt } from './cipher';
import { getAgentToImsdk } from './http/imProxyUtil';
import { configStore, initMainStorage, startFramework } from './index';

const userData = mkdtempSync(join(tmpdir(), 'orvane-cipher-'));
afterAll(() => rmSync(userData, { recursive: true, force: true }));

startFramework(userData);
initMainStorage();
keepKeyIn(userData);

it('gives back what it encrypted, and leaves an empty text empty', async () => {
  const stored = await tranEncrypt('Grüße, 世界');
  expect(Buffer.from(stored, 'base64').toString()).not.toContain('世界');
  expect(await tranDecrypt(stored)).toBe('Grüße, 世界');
  expect(await tranEncrypt('')).toBe('');
  expect(await tranDecrypt('')).toBe('');
});

it('moves a value of the earlier scheme to the current one when it is first read', async () => {
  vi.spyOn(keyStore, 'cngDecrypt').mockImplementationOnce((stored) => stored.slice('old:'.length));
  const settings = { proxyType: 'useHttpProxy', enabled: true, address: '10.1.2.3', port: 81 } as const;
  configStore().setItem('my.proxyCont', { ...settings, username: `old:${btoa('ann')}` }, false);
  const agent = { protocol: 'http:', hostname: '10.1.2.3', port: 81, auth: { username: 'ann', password: '' } };
  expect(await getAgentToImsdk()).toEqual(agent);
  expect(await getAgentToImsdk()).toEqual(agent);
  expect(configStore().getItem('my.proxyCont')).toMatchObject(settings);
});

it('describes no proxy when none is set, and none for the system to choose', async () => {
  configStore().setItem('my.proxyCont', { proxyType: 'useSystemProxy', enabled: false, address: '10.1.2.3' }, false);
  expect(await getAgentToImsdk()).toBeNull();
});
