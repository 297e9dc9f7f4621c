import type { Environment, SysConfig } from '@/common/sysConfig';
import { dev } from './dev';
import { remote } from './remote';

declare const __ENVIRONMENT__: Environment | undefined;

/** The configuration of the environment for which the application was built; `dev` unless the build says otherwise. */
export function environmentConfig(): SysConfig {
  const environment = typeof __ENVIRONMENT__ === 'undefined' ? 'dev' : __ENVIRONMENT__;
  return environment === 'dev' ? dev() : remote(environment);
}
