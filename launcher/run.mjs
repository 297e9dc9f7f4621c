// First step of `npm start`, `npm test` and `npm run bench`. Plain JavaScript with nothing but Node, because
// on a fresh machine there is nothing else yet: it brings the packages and the build, then hands over to them.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { uptime } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const [task = 'start', ...args] = process.argv.slice(2);

function fail(sentence) {
  console.error(`\n${sentence}`);
  process.exit(1);
}

async function run(what, command, commandArgs) {
  console.log(what);
  // On Windows npm is a script, and only the shell runs those. It would break other paths at their blanks.
  const shell = command === 'npm' && process.platform === 'win32';
  const child = spawn(command, commandArgs, { cwd: root, stdio: 'inherit', shell });
  // It goes on when this process alone is killed: the next start waits for both.
  if (child.pid) writeFileSync(preparing, `${me} ${nameOf(child.pid)}`);
  const [code] = await once(child, 'exit');
  return code === 0;
}

const [major, minor] = process.versions.node.split('.').map(Number);
// For any other, npm leaves out the build tool's program without a word.
if (major < 22 ? major !== 20 || minor < 19 : major === 22 && minor < 12) {
  fail(`Orvane needs Node.js 22.12 or later, or 20.19; this is ${process.versions.node}. Please install a newer one from your system or nodejs.org.`);
}

// Packages: again whenever the lock file or Node.js changed since they were installed. Those that are there already stay; an
// installation that came to no end begins anew.
const lockHash = createHash('sha256').update(readFileSync(join(root, 'package-lock.json'))).digest('hex');
const installation = `${lockHash} ${process.versions.modules}`;
const installedMark = join(root, 'node_modules', '.orvane-installed');
const isInstalled = () => existsSync(installedMark) && readFileSync(installedMark, 'utf8') === installation;

/** The only package that is built here. It serves one version of Node.js. */
const DATABASE = 'better-sqlite3-multiple-ciphers';
const hasDatabase = () => {
  const opened = spawnSync(process.execPath, ['-e', `new (require('${DATABASE}'))(':memory:')`], { cwd: root, stdio: 'ignore' });
  return opened.status === 0;
};

async function install() {
  const npm = (what, ...args) => run(what, 'npm', [...args, '--loglevel=error']);
  // npm writes this file last. Some versions end well without having got so far.
  const done = join(root, 'node_modules', '.package-lock.json');
  const command = existsSync(installedMark) && existsSync(done) ? 'install' : 'ci';
  for (const file of [installedMark, done]) rmSync(file, { force: true });
  // Some versions write the lock file in their own way, and git would refuse to pull the next one.
  const flags = ['--include=dev', '--include=optional', '--engine-strict=false', '--ignore-scripts', '--no-save', '--no-audit', '--no-fund'];
  if (!(await npm('Installing the packages (a minute or two for the first time) …', command, ...flags)) || !existsSync(done)) {
    fail('The packages could not be installed. Is the npm registry reachable, is there room on the disk, and may this folder be written to?');
  }
  if (hasDatabase()) return;
  // The only package that needs its script, also where a person or npm itself allows none.
  await npm('Preparing the database for this version of Node.js (some minutes where it has to be built) …', 'rebuild', DATABASE, '--ignore-scripts=false');
  if (!hasDatabase()) {
    fail('The database could not be prepared; the lines above say why. It needs Node.js 22.12 or later and a way to github.com, or else Python and a C++ compiler.');
  }
}

// Build: again whenever a source is newer than the last one.
function newest(path) {
  const stat = statSync(path);
  if (!stat.isDirectory()) return stat.mtimeMs;
  return Math.max(stat.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))));
}
const builtMark = join(root, 'dist', '.built');
const sources = ['src', 'service', 'launcher', 'bench', 'build', 'vite.config.ts', 'package.json', 'package-lock.json'];
const isBuilt = () => existsSync(builtMark) && statSync(builtMark).mtimeMs >= Math.max(...sources.map((name) => newest(join(root, name))));

async function prepare() {
  if (!isInstalled()) {
    await install();
    writeFileSync(installedMark, installation);
  }
  if (!isBuilt()) {
    if (!(await run('Building the client …', process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--app', '--logLevel', 'warn']))) {
      fail('The build failed; the lines above say where.');
    }
    writeFileSync(builtMark, '');
  }
}

// One start at a time prepares. Its name stands in this file, with that of the program that works for it; whoever has ended, or
// ran before the computer's last start, holds nobody up.
const preparing = join(root, '.cache', 'preparing');
/** Milliseconds. Another program may have got the number of one that was killed. */
const LONGEST_PREPARATION = 30 * 60_000;
/**
 * A running program's number and, where the system tells it, when it began: in containers the number stays after the end, or soon is
 * another's.
 */
function nameOf(number) {
  try {
    const [state, ...facts] = readFileSync(`/proc/${number}/stat`, 'utf8').split(') ').at(-1).split(' ');
    return state === 'Z' ? 'ended' : `${number}:${facts[18]}`;
  } catch {
    return String(number);
  }
}
function isRunning(name) {
  const [number, begin] = name.split(':');
  if (begin) return nameOf(number) === name;
  try {
    return process.kill(number, 0);
  } catch (error) {
    // It runs, and is another user's.
    return error.code === 'EPERM';
  }
}
const holder = () => {
  try {
    if (Date.now() - statSync(preparing).mtimeMs > Math.min(uptime() * 1000, LONGEST_PREPARATION)) return undefined;
    return readFileSync(preparing, 'utf8').split(' ').find(isRunning);
  } catch {
    return undefined;
  }
};

const me = nameOf(process.pid);
const isReady = () => isInstalled() && isBuilt();

async function waitForTurn() {
  mkdirSync(dirname(preparing), { recursive: true });
  for (let isTold = false; holder() !== me && !isReady(); await delay(200)) {
    if (!holder()) writeFileSync(preparing, me);
    else if (!isTold) isTold = !console.log('Another start is installing or building; this one waits for it …');
  }
}

if (!isReady()) {
  const leave = () => holder() === me && rmSync(preparing);
  try {
    await waitForTurn();
    process.once('exit', leave);
    await prepare();
    process.off('exit', leave);
    leave();
  } catch (error) {
    if (error.syscall === 'spawn npm') fail('Orvane needs npm, which comes with Node.js, or from your system as a package of its own.');
    const advice = error.code === 'EACCES' ? '. Whoever owns it has to start Orvane first, after each update, too.' : '';
    fail(`Orvane can't be prepared in this folder: ${error.message}${advice}`);
  }
}

// `prepare` ends here: packages and build are there.
if (task === 'prepare') process.exit(0);
const { [task]: start } = await import(pathToFileURL(join(root, 'dist', 'launcher', 'launcher.js')).href);
await start(args);
