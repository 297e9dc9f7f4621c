import { existsSync } from 'node:fs';
import { appendFile, mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { openAtLogin, opensAtLogin } from './openAtLogin';

afterEach(() => void vi.unstubAllEnvs());

it.runIf(process.platform === 'linux')('keeps an entry for the desktop as long as it is wanted', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'orvane-login-'));
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  const file = join(folder, 'autostart/orvane.desktop');

  await openAtLogin(true, ['/usr/bin/node', 'a b', '100% "$HOME"', 'back\\slash']);
  const [, command] = /^Exec=(.*)$/m.exec(await readFile(file, 'utf8'))!;
  expect(command).toBe(String.raw`"/usr/bin/node" "a b" "100%% \\"\\$HOME\\"" "back\\\\slash"`);
  expect(await opensAtLogin('back\\slash')).toBe(true);
  expect(await opensAtLogin('moved')).toBe(false);
  await appendFile(file, 'Hidden=true\n');
  expect(await opensAtLogin('a b')).toBe(false);

  await openAtLogin(false, []);
  expect(existsSync(file)).toBe(false);
  await rm(folder, { recursive: true });
});
