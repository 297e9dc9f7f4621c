import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import type { Channel } from '@/platform/runtime/common/channel';
import type { Messages } from '@/platform/runtime/main/types';
import { HEAR_COMPUTER, SPEAKERS } from '../common/computerSound';
import { serveComputerSound } from './computerSound';

const folder = mkdtempSync(join(tmpdir(), 'orvane-sound-'));
const modules = join(folder, 'modules');
afterAll(() => rmSync(folder, { recursive: true }));

/** A sound server that only keeps its list of modules. */
const PACTL = `#!/bin/sh
case "$1" in
  list) cat '${modules}' ;;
  get-default-sink) echo speakers ;;
  load-module) shift; printf '7\\t%s\\n' "$*" >> '${modules}' ;;
  unload-module) grep -v "^$2" '${modules}' > '${modules}.new'; mv '${modules}.new' '${modules}' ;;
esac
`;

it("lends the computer's sound as a microphone, once, and takes it back with the window", async () => {
  const answers: Record<string, (...args: unknown[]) => Promise<unknown>> = {};
  let close = () => {};
  const page = { window: { once: (_closed: string, listener: () => void) => void (close = listener) } };
  const messages = { answer: ({ name }: Channel<unknown[]>, handler: (typeof answers)[string]) => void (answers[name] = handler) };
  const turn = (...args: unknown[]) => answers[HEAR_COMPUTER.name]!(...args);
  const speakers = () => answers[SPEAKERS.name]!();
  const warn = vi.fn();
  serveComputerSound(messages as unknown as Messages, { from: [] }, { info: warn, warn, error: warn });
  vi.stubEnv('PATH', '');
  expect([await speakers(), await turn(page, true)]).toEqual(['', false]);

  writeFileSync(join(folder, 'pactl'), PACTL, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:/usr/bin:/bin`);
  const other = '3\tmodule-null-sink\t\n';
  writeFileSync(modules, `${other}5\tmodule-remap-source\tmaster=gone.monitor source_name=Orvane-computer-sound\n`);
  expect([await speakers(), await turn(page, true)]).toEqual(['speakers', true]);
  expect(readFileSync(modules, 'utf8')).toMatch(/^3\t.*\n7\tmodule-remap-source master=speakers\.monitor .*\n$/);
  close();
  await vi.waitFor(() => expect(readFileSync(modules, 'utf8')).toBe(other));
});
