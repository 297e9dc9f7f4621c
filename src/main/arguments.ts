import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

export interface StartArguments {
  userData: string;
  headless: boolean;
  debuggingPort?: number;
  /** The uninstaller's call: a running instance ends, and so does this one. */
  uninstall: boolean;
  /** As given, without the program's own path. */
  all: readonly string[];
}

export function readArguments(
  args: readonly string[],
  environment: NodeJS.ProcessEnv = process.env,
  platform = process.platform,
): StartArguments {
  const value = (name: string) => args.find((arg) => arg.startsWith(`${name}=`))?.slice(name.length + 1);
  const port = value('--remote-debugging-port');
  if (port !== undefined && !(/^\d+$/.test(port) && Number(port) < 65536)) {
    throw new Error(`--remote-debugging-port takes a port number, not "${port}".`);
  }
  const folder = value('--user-data-dir');
  return {
    userData: folder ? resolve(folder) : defaultUserData(environment, platform),
    headless: args.includes('--headless'),
    debuggingPort: port === undefined ? undefined : Number(port),
    uninstall: args.includes('--uninstall'),
    all: args,
  };
}

/** The platform's usual place for an application's data. */
function defaultUserData(environment: NodeJS.ProcessEnv, platform: NodeJS.Platform): string {
  if (platform === 'win32') return join(environment.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'Orvane');
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Orvane');
  return join(environment.XDG_CONFIG_HOME ?? join(homedir(), '.config'), 'Orvane');
}
