import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import { connect } from '@/platform/runtime/renderer';

/**
 * The window's code is fetched while the line to the controller opens, and runs only when everything that it may read
 * at once has arrived. Nothing is awaited outside this function: that code shares modules with this file's bundle and
 * would wait for it in turn.
 */
async function start(): Promise<void> {
  const code = import('./window');
  // In every window English stands in for the texts that its language lacks.
  void import('@/langs/en_US.json');
  const page = await connect();
  fixSysConfig(page.handed.sysConfig as SysConfig);
  await (await code).startWindow(page, firstPage);
}

/** What the main window begins with. Named here, it is fetched together with this file. */
const firstPage = () => Promise.all([import('./login'), import('./pages/LandingPage.vue')]);

void start();
