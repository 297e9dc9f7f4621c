import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { HomeCountryUtils } from '@/common/homeCountry';
import { sysConfig } from '@/common/sysConfig';
import { ACCOUNT } from '@/framework/common/account';
import { injector, report, server, stateStore } from '@/framework/main';
import { getAgentToImsdk } from '@/framework/main/http/imProxyUtil';
import { keyStore } from '@/platform/keystore/main/keyStore';
import type { MainModule } from '@/main/application';
import { pictureHandler } from '@/main/pictureHandler';
import { MESSAGING_FILES } from '../common/files';
import { IMAGE_VIEWER_MAIN_EVENTS } from '../common/imageViewer';
import { LEAST_PICTURE, pathOfPicture, PICTURES_PATH } from '../common/pictures';
import { TRANSFERS } from '../common/transfers';
import { registerMessageDatabase } from './database';
import type { KeyServiceAccess } from './database/databaseKey';
import { FileAccess } from './fileAccess';
import { messagingFiles } from './files';
import { savePicture } from './savePicture';
import { isMediaServer } from './mediaServers';
import { openTransfers } from './transfers';

/** Messaging's side in the controller: the message database, and its files. */
const start: MainModule = async (app) => {
  const { runtime } = app;
  registerMessageDatabase(server, {
    folder: runtime.userData,
    keyStore,
    keyServiceAccess,
    ownSite: () => injector.get(ACCOUNT)?.getAccountInfo().userInfo ?? {},
    startThread: () => new Worker(join(runtime.pages, '../main/databaseWorker.js')),
  });
  const access = new FileAccess(runtime.userData);
  server.registerService(MESSAGING_FILES, messagingFiles({ access, desktop: runtime, window: () => app.mainWindow! }));
  runtime.server.mount(runtime.server.host, PICTURES_PATH, pictureHandler((path) => access.readable(path), LEAST_PICTURE));
  runtime.messages.answer(IMAGE_VIEWER_MAIN_EVENTS.SAVE, ({ window }, address, name) =>
    savePicture(access, window, pathOfPicture(address), name),
  );
  server.registerService(TRANSFERS, await openTransfers({ userData: runtime.userData, access, isMediaServer }));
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
