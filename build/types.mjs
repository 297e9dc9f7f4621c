import { spawnSync } from 'node:child_process';

/** Checks each project to its end, so that one run names every fault. A later run looks only at what has changed. */
const projects = ['main', 'renderer', 'test'];
const results = projects.map((name) =>
  spawnSync(process.execPath, ['node_modules/vue-tsc/bin/vue-tsc.js', '-p', `tsconfig.${name}.json`], { stdio: 'inherit' }),
);
process.exitCode = results.every(({ status }) => status === 0) ? 0 : 1;
