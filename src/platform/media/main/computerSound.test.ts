import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import type { Channel } from '@/platform/runtime/common/channel';
import type { Runtime } from '@/platform/runtime/main/types';
import { HAS_COMPUTER_SOUND, HEAR_COMPUTER, SOUND_MOVED } from '../common/computerSound';
import { serveComputerSound } from './computerSound';

const folder = mkdtempSync(join(tmpdir(), 'orvane-sound-'));
const modules = join(folder, 'modules');
afterAll(() => rmSync(folder, { recursive: true }));

/** A sound server that only keeps its list of modules, and tells of two changes. */
const PACTL = `#!/bin/sh
case "$1" in
  subscribe) printf "Event 'change' on %s #1\\n" sink server; exec sleep 60 ;;
  list) cat '${modules}' ;;
  get-default-sink) echo speakers ;;
  load-module) shift; printf '7\\t%s\\n' "$*" >> '${modules}' ;;
  unload-module) grep -v "^$2" '${modules}' > '${modules}.new'; mv '${modules}.new' '${modules}' ;;
esac
`;

it("lends the computer's sound as a microphone, once, tells when devices change, and takes it back with the window", async () => {
  const answers: Record<string, (...args: unknown[]) => Promise<boolean>> = {};
  let close = () => {};
  const told = vi.fn();
  const page = { send: told, window: { once: (_closed: string, listener: () => void) => ((close = listener), () => undefined) } };
  const messages = { on: () => undefined, answer: ({ name }: Channel<unknown[]>, handler: (typeof answers)[string]) => void (answers[name] = handler) };
  const turn = (...args: unknown[]) => answers[HEAR_COMPUTER.name]!(...args);
  const isThere = () => answers[HAS_COMPUTER_SOUND.name]!();
  const warn = vi.fn();
  serveComputerSound({ messages } as unknown as Runtime, { from: [] }, { info: warn, warn, error: warn });
  vi.stubEnv('PATH', '');
  expect([await isThere(), await turn(page, true)]).toEqual([false, false]);

  writeFileSync(join(folder, 'pactl'), PACTL, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:/usr/bin:/bin`);
  const other = '3\tmodule-null-sink\t\n';
  writeFileSync(modules, `${other}5\tmodule-remap-source\tmaster=gone.monitor source_name=Orvane-computer-sound\n`);
  expect([await isThere(), await turn(page, true)]).toEqual([true, true]);
  expect(readFileSync(modules, 'utf8')).toMatch(/^3\t.*\n7\tmodule-remap-source master=speakers\.monitor .*\n$/);
  await vi.waitFor(() => expect(told.mock.calls).toEqual([[SOUND_MOVED]]));
  await turn(page, false);
  expect(readFileSync(modules, 'utf8')).toBe(other);

  // The window may close before the sound is lent.
  const lent = turn(page, true);
  close();
  await lent;
  await vi.waitFor(() => expect(readFileSync(modules, 'utf8')).toBe(other));
});
