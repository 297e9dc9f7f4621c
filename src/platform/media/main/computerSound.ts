import { execFile, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { promisify } from 'node:util';
import type { Dispose, HandlerOptions, Page, Runtime, RuntimeLog } from '@/platform/runtime/main/types';
import { COMPUTER_SOUND, HAS_COMPUTER_SOUND, HEAR_COMPUTER, SOUND_LOST, SOUND_MOVED } from '../common/computerSound';

/** Milliseconds that the sound server may take. */
const PATIENCE = 2000;

const run = promisify(execFile);

/** Asks PulseAudio, or what speaks its language. */
const pactl = async (...args: string[]) => (await run('pactl', args, { timeout: PATIENCE })).stdout.trim();

/** Also those of an earlier run, which may have ended without a word. */
const listLent = async () => (await pactl('list', 'short', 'modules')).split('\n').filter((line) => line.includes(COMPUTER_SOUND));

async function unload(): Promise<void> {
  for (const line of await listLent()) await pactl('unload-module', line.split('\t')[0]!);
}

/** Lends what the speakers play that are in use now. */
async function load(): Promise<void> {
  const master = `master=${await pactl('get-default-sink')}.monitor`;
  if ((await listLent()).some((line) => line.includes(`${master} `))) return;
  await unload();
  const name = [`source_name=${COMPUTER_SOUND}`, `source_properties=device.description=${COMPUTER_SOUND}`];
  await pactl('load-module', 'module-remap-source', master, ...name);
}

/** Tells when other devices come into use, or one goes: in the same moment the server moves what is open to another one. */
function watchDevices(changed: () => void): Dispose {
  const server = spawn('pactl', ['subscribe'], { env: { ...process.env, LC_ALL: 'C' }, stdio: ['ignore', 'pipe', 'ignore'] });
  // Then the sound can't be lent either.
  server.once('error', () => undefined);
  createInterface(server.stdout).on('line', (event) => / on server |'remove' on source /.test(event) && changed());
  return () => server.kill();
}

/** Lets these windows' pages hear what the computer plays (`openComputerSound`), and keep their devices (`watchSoundServer`). */
export function serveComputerSound(
  runtime: Pick<Runtime, 'messages' | 'renewSound'>,
  windows: HandlerOptions,
  log: RuntimeLog,
): void {
  const { messages } = runtime;
  let ends: Dispose[] = [];
  let work: Promise<unknown> = Promise.resolve();
  /** To one page at a time; without one it is taken back. One after the other, so that the last wish holds. */
  const lend = (page?: Page): Promise<void> => {
    for (const end of ends) end();
    const closed = () => lend().catch((error) => log.warn("The computer's sound is still there as a microphone:", error));
    ends = page ? [page.window.once('closed', closed), watchDevices(() => page.send(SOUND_MOVED))] : [];
    const done = work.then(page ? load : unload);
    work = done.catch(() => undefined);
    return done;
  };
  const isThere = () =>
    pactl('get-default-sink').then(
      (speakers) => speakers !== '',
      () => false,
    );
  messages.answer(HAS_COMPUTER_SOUND, isThere, windows);
  messages.on(
    SOUND_LOST,
    async () => {
      // While the server is away, there is nothing to find.
      if (!(await isThere())) return;
      log.info('The sound server has been restarted');
      await runtime.renewSound();
    },
    windows,
  );
  messages.answer(
    HEAR_COMPUTER,
    async (page, on) => {
      try {
        await lend(on ? page : undefined);
        return true;
      } catch (error) {
        log.warn("The computer's sound can't be had:", error);
        return false;
      }
    },
    windows,
  );
}
