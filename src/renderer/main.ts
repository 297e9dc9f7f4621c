import { fixSysConfig, type SysConfig } from '@/common/sysConfig';
import { connect } from '@/platform/runtime/renderer';

// The window's code is fetched while the line to the controller opens, and runs only when everything that it may
// read at once has arrived.
const code = import('./window');
const page = await connect();
fixSysConfig(page.handed.sysConfig as SysConfig);
await (await code).startWindow(page);
