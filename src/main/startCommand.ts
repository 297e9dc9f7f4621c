/** What started this run, with its arguments: the launcher, where there is one, sees to the local service too. */
export function startCommand(): string[] {
  const { ORVANE_LAUNCHER: launcher } = process.env;
  const [program, ...args] = process.argv.slice(1);
  return [process.execPath, ...(launcher ? [launcher, 'start'] : [program!]), ...args];
}
