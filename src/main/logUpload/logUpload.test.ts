/*
 * Runs `uploadLogs` against a local service started for the tests, with its data in a temporary
 * folder. The setup signs in to fetch the key that the log service expects, and the failure cases
 * then spoil one answer or the key. Besides the result code, the tests check that no archive stays
 * behind.
 */
import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { readDeviceWith } from '@/framework/common/device';
import { connectHttp } from '@/framework/common/http';
import { flush, initMainStorage, startFramework, stateStore } from '@/framework/main';
import { send } from '@/framework/main/http/send';
import { startService, type Service } from '../../../service';
import type { Fault } from '../../../service/control';
import { testClient } from '../../../service/testing';
import { uploadLogs } from './index';

const userData = mkdtempSync(join(tmpdir(), 'orvane-logs-'));
const KEY = 'my.commonConfig.PC_FeedBackLogServerSecretKey';
let service: Service;
let key: string;

// The storage has to be ready before `stateStore` is written below. Port 0 lets the system choose
// a free port, so the log address is known only after the service has started.
beforeAll(async () => {
  startFramework(userData);
  initMainStorage();
  connectHttp({ send });
  readDeviceWith(async () => ({ uuid: 'device', model: '' }));
  service = await startService({ port: 0 });
  const { signIn, api, addresses } = testClient(service.address);
  const { authorization } = await signIn('lena');
  const { configs } = (await api('client.getConfig', { authorization })) as { configs: { value: string }[] };
  key = configs[0]!.value;
  stateStore().setItem('my.rzp', { logUrl: addresses.logserviceRoot });
  // The log lies in a subfolder, so packing has to go down the tree to find it.
  mkdirSync(join(userData, 'logs/older'), { recursive: true });
  writeFileSync(join(userData, 'logs/older/first.log'), 'once upon a time');
});
// Faults and the emptied key would otherwise carry over into the next test.
beforeEach(() => {
  service.control.clearFaults();
  stateStore().setItem(KEY, key);
});
// Pending writes are flushed before the folder goes, so that none comes too late and finds it
// missing.
afterAll(async () => {
  await service.close();
  await flush();
  await rm(userData, { recursive: true, maxRetries: 5 });
});

it('sends the logs and leaves nothing behind', async () => {
  const { resultCode, result } = await uploadLogs(userData);
  expect([resultCode, result]).toEqual([0, [{ url: expect.stringContaining('/logservice/files/'), filename: expect.stringMatching(/^logs-\d+\.zip$/) }]]);
  // `uploadLogs` doesn't wait for its notice of success, so the test has to. `device` is the
  // `uuid` from the setup.
  await vi.waitFor(() => expect(service.control.received.list('log')).toMatchObject([{ fields: { deviceId: 'device' } }]));
  // Archives are made directly in `userData`, so a leftover would show in this listing.
  expect(readdirSync(userData).join()).not.toContain('.zip');
});

// Without a token `getUploadInfo` throws, which gives 3. Status 500 leaves an empty record and so
// no address, and status 404 makes `uploadFile` answer with nothing: both give 2. An empty key
// throws before anything is packed, which gives 3 again.
it.each<[title: string, fault: Fault | undefined, resultCode: number]>([
  ['the service gives no token', { path: '/logservice/v2/getServerDomain', body: { resCode: 1 } }, 3],
  ['the service names no address', { path: '/logservice/v2/getUploadInfo', status: 500 }, 2],
  ['the archive is refused', { path: '/logservice/files', status: 404 }, 2],
  ['the common configuration has not come', undefined, 3],
])('tells when %s', async (_title, fault, resultCode) => {
  if (fault) service.control.fault(fault);
  else stateStore().setItem(KEY, '');
  expect(await uploadLogs(userData)).toEqual({ resultCode, result: false });
  expect(readdirSync(userData).join()).not.toContain('.zip');
});

it('takes method and headers from the service, and nothing else', async () => {
  // `body`, `responseType` and `baseURL` are extras that `uploadFile` doesn't read; the upload
  // must succeed in spite of them.
  const entry = { uploadUrl: `${service.address}/web/introduction`, method: 'GET', headers: {}, body: 'x', responseType: 'json', baseURL: 'http://127.0.0.1:9' };
  service.control.fault({ path: '/logservice/v2/getUploadInfo', body: { uploadInfoList: [entry] } });
  expect((await uploadLogs(userData)).resultCode).toBe(0);
});
