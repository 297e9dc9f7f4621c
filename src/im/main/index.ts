import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { HomeCountryUtils } from '@/common/homeCountry';
import { sysConfig } from '@/common/sysConfig';
import { ACCOUNT } from '@/framework/common/account';
import { injector, report, server, stateStore } from '@/framework/main';
import { getAgentToImsdk } from '@/framework/main/http/imProxyUtil';
import { keyStore } from '@/platform/keystore/main/keyStore';
import type { MainModule } from '@/main/application';
import { MESSAGING_FILES } from '../common/files';
import { registerMessageDatabase } from './database';
import type { KeyServiceAccess } from './database/databaseKey';
import { messagingFiles } from './files';

/** Messaging's side in the controller: the message database, and its files. */
const start: MainModule = ({ runtime }) => {
  registerMessageDatabase(server, {
    folder: runtime.userData,
    keyStore,
    keyServiceAccess,
    ownSite: () => injector.get(ACCOUNT)?.getAccountInfo().userInfo ?? {},
    startThread: () => new Worker(join(runtime.pages, '../main/databaseWorker.js')),
  });
  server.registerService(MESSAGING_FILES, messagingFiles(runtime.userData));
};

export default start;

async function keyServiceAccess(): Promise<KeyServiceAccess> {
  const agent = await getAgentToImsdk();
  return {
    appId: sysConfig.encryptionKey || sysConfig.appId,
    accessToken: injector.get(ACCOUNT)?.getAT().accessToken ?? '',
    serCountry: HomeCountryUtils.getHomeCountry() ?? '',
    baseUrl: stateStore().getItem('my.rzp')?.keyIndexUrl?.ROOT ?? '',
    reporterInstance: { report: (id, label, body, flag) => report(id, label, body as Record<string, unknown>, flag) },
    ...(agent && {
      proxy: {
        state: true,
        host: agent.hostname,
        port: agent.port ?? '',
        ...(agent.auth.username && { auth: agent.auth }),
      },
    }),
  };
}
