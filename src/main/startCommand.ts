/** What started this run, with its arguments: the launcher, where there is one, sees to the local service too. */
export function startCommand(): string[] {
  const { ORVANE_LAUNCHER: launcher } = process.env;
  const [program, ...args] = process.argv.slice(1);
  return [process.execPath, ...(launcher ? [launcher, 'start'] : [program!]), ...args];
}

/** The same for a log-in, which doesn't know the variables by which the person chose browser and service. */
export function loginCommand(): string[] {
  const chosen = Object.entries(process.env).filter(([name]) => /^ORVANE_(BROWSER|SERVICE_PORT|SERVICE_DATA|TUNNEL)$/.test(name));
  return ['/usr/bin/env', ...chosen.map(([name, value]) => `${name}=${value}`), ...startCommand()];
}
