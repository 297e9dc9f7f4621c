import { getInstallationId } from '@/common/installationId';
import { sysConfig } from '@/common/sysConfig';
import { ACCOUNT, ACCOUNT_SERVICE } from '@/framework/common/account';
import { runFacts } from '@/framework/common/runFacts';
import { client, injector, log, scopedLogger } from '@/framework/renderer';
import {
  connectLiveCast,
  LiveCast,
  setLogConfig,
  type LiveCastInitInfo,
  type LiveRole,
} from '@/platform/media/renderer/liveCast';
import { watchSoundServer } from '@/platform/media/renderer/soundServer';
import { runtime } from '@/platform/runtime/renderer';
import { refreshAT } from '@/renderer/login/services';
import { DEVICE_TYPE, EnvIndex, MEDIA_SERVICE_ID, TerminalType } from '../../../common/classroomEnums';
import { useClassroomStore } from '../../server/store';
import { createLivecastRTCUtils, type LivecastRTCUtils } from './livecastRTCUtils';

/** The window's way to the media client module. A lesson outlives access tokens, so each new one is handed on. */
export function openLivecast(): LivecastRTCUtils {
  connectLiveCast({
    line: runtime,
    server: sysConfig.liveUrl,
    tokenExpired: () => void refreshAT('classroom').catch(() => undefined),
    openLog: ({ fileName, fileSize }) => log.get(fileName, 'info', 'info', fileSize),
  });
  const live = createLivecastRTCUtils({ open: (info) => new LiveCast(info), setLogConfig });
  watchSoundServer(runtime);
  client.getService(ACCOUNT_SERVICE).onATUpdated((tokens) => live.updateLiveCastSrvToken(tokens));
  return live;
}

/** How the live room knows the person and this client. */
export function getMediaSettings(businessRole: LiveRole): LiveCastInitInfo {
  const account = injector.get(ACCOUNT)!;
  const { userId = '', userSiteId = '', siteId = '', homeCountry, nickName = '', portraitIcon = '' } = account.getAccountInfo().userInfo;
  return {
    logger: scopedLogger('liveCast', 'classroom'),
    businessRole,
    accessToken: account.getAT().accessToken,
    liveRoomId: useClassroomStore().roomId ?? '',
    userId,
    userSiteId: String(userSiteId),
    siteId: String(siteId),
    country: homeCountry || 'CN',
    devType: DEVICE_TYPE,
    terminalType: TerminalType.PC,
    serviceId: MEDIA_SERVICE_ID,
    appId: sysConfig.appId,
    appVer: runFacts.appVersion,
    imConfig: { isEncrypt: sysConfig.IMMsgEncrypt, clientId: getInstallationId(), url: '', agent: runFacts.userAgent },
    env: EnvIndex[sysConfig.environment],
    extensions: { _nickname_media_service_: nickName, _imageUrl_media_service_: portraitIcon },
  };
}
