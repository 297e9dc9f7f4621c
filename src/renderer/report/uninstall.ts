import { describeBrowser } from './browserInfo';
import { mvsdk } from './mvsdk';
import { buildVersion } from '../../../package.json';

/* Reports that the client has been removed from this computer. Its page runs in any browser, without the client. */

const { reportSdkUrl } = document.currentScript!.dataset;

mvsdk()
  .push(['setOnReportUrl', reportSdkUrl])
  .setIdsite('com.quandor.fennicknow')
  .sendData('660010201', 'Uninstall', { app_version: buildVersion, ...describeBrowser() });
