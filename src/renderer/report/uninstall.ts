import { describeBrowser } from './browserInfo';
import { mvsdk } from './mvsdk';
import { buildVersion } from '../../../package.json';

/* Reports that the client has been removed from this computer. Its page runs in any browser, without the client. */

/** The analytics service's whole address, of the environment for which the client was built. */
declare const __REPORT_SDK_URL__: string;

mvsdk()
  .push(['setOnReportUrl', __REPORT_SDK_URL__])
  .setIdsite('com.quandor.fennicknow')
  .sendData('660010201', 'Uninstall', { app_version: buildVersion, ...describeBrowser() });
