import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { HandlerOptions, Messages, RuntimeLog } from '@/platform/runtime/main/types';
import { COMPUTER_SOUND, HEAR_COMPUTER, SPEAKERS } from '../common/computerSound';

/** Milliseconds that the sound server may take. */
const PATIENCE = 2000;

const run = promisify(execFile);

/** Asks PulseAudio, or what speaks its language. */
const pactl = async (...args: string[]) => (await run('pactl', args, { timeout: PATIENCE })).stdout.trim();

/** Also those of an earlier run, which may have ended without a word. */
const lent = async () => (await pactl('list', 'short', 'modules')).split('\n').filter((line) => line.includes(COMPUTER_SOUND));

async function unload(): Promise<void> {
  for (const line of await lent()) await pactl('unload-module', line.split('\t')[0]!);
}

const speakersOfNow = () => pactl('get-default-sink');

/** What the speakers of now play: headphones may have come or gone. */
async function load(): Promise<void> {
  const speakers = await speakersOfNow();
  if ((await lent()).some((line) => line.includes(`master=${speakers}.monitor `))) return;
  await unload();
  const name = [`source_name=${COMPUTER_SOUND}`, `source_properties=device.description=${COMPUTER_SOUND}`];
  await pactl('load-module', 'module-remap-source', `master=${speakers}.monitor`, ...name);
}

/** Lets these windows' pages hear what the computer plays (`openComputerSound`). */
export function serveComputerSound(messages: Pick<Messages, 'answer'>, windows: HandlerOptions, log: RuntimeLog): void {
  const end = () => unload().catch((error: unknown) => log.warn("The computer's sound is still there as a microphone:", error));
  messages.answer(SPEAKERS, () => speakersOfNow().catch(() => ''), windows);
  messages.answer(
    HEAR_COMPUTER,
    async ({ window }, on) => {
      try {
        if (on) await load();
        else await unload();
        if (on) window.once('closed', end);
        return true;
      } catch (error) {
        log.warn("The computer's sound can't be had:", error);
        return false;
      }
    },
    windows,
  );
}
