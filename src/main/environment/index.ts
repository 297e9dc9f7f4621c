import type { SysConfig } from '@/common/sysConfig';
import { dev } from './dev.ts';
import { remote } from './remote.ts';

declare const __ENVIRONMENT__: string | undefined;

/**
 * The configuration of the environment for which the application was built; `dev` unless the build says otherwise. The build
 * reads it as well, and so needs whole file names in what is imported here.
 */
export function environmentConfig(name = typeof __ENVIRONMENT__ === 'undefined' ? 'dev' : __ENVIRONMENT__): SysConfig {
  return name === 'dev' ? dev() : remote(name);
}
