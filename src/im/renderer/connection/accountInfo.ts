import { HomeCountryUtils } from '@/common/homeCountry';
import { sysConfig } from '@/common/sysConfig';
import { getDeviceId } from '@/framework/common/device';
import type { AccountInfo } from '@/platform/im/common/types';
import { IM_APP_ID, IM_VERSION } from '../../common/application';

/** What the IM client module is told about account and device. */
export async function imAccountInfo(uid: string, accesstoken: string): Promise<AccountInfo> {
  return {
    uid,
    clientId: sysConfig.oauthClientId,
    appid: IM_APP_ID,
    appversion: IM_VERSION,
    regionId: '-1',
    protocolVer: '1.0',
    mode: 'windows',
    accesstoken,
    serviceid: '99',
    channel: '',
    // The module keeps nothing on disk, and a page does not know the folder.
    dataPath: '',
    serCountry: HomeCountryUtils.getHomeCountry() ?? '',
    module: 'ModuleSNS',
    deviceCategory: 'PC',
    subDeviceCategory: 'pc',
    deviceId: await getDeviceId(),
  };
}
