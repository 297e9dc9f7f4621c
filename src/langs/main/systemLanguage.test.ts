import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/** A system whose commands are small scripts. */
let folder: string;
const { platform } = process;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-locale-'));
  vi.resetModules();
});
afterEach(() => {
  vi.unstubAllEnvs();
  Object.defineProperty(process, 'platform', { value: platform });
  rmSync(folder, { recursive: true });
});

async function on(system: NodeJS.Platform, environment: string, commands: Record<string, string>) {
  Object.defineProperty(process, 'platform', { value: system });
  vi.stubEnv('LC_ALL', environment);
  vi.stubEnv('LC_MESSAGES', '');
  vi.stubEnv('PATH', [folder, dirname(process.execPath)].join(delimiter));
  vi.stubEnv('windir', folder);
  for (const [name, output] of Object.entries(commands)) {
    const file = join(folder, name);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, `#!/bin/sh\n/bin/cat <<'END'\n${output}\nEND\n`);
    chmodSync(file, 0o755);
  }
  const { localeProbe } = await import('./localeProbe');
  const { SystemLanguage } = await import('./systemLanguage');
  return [await localeProbe(), localeProbe.sync(), SystemLanguage.Language, SystemLanguage.localCountry];
}

const wmic = (code: string) => ({ 'System32/wbem/wmic': `Locale  \r\r\n${code}    \r\r` });
const posix = (messages: string) => ({ locale: `LANG=de_DE.UTF-8\nLC_MESSAGES="${messages}"\nLC_ALL=` });
const { language, region } = new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale).maximize();

test.each([
  ['linux', 'fr_FR.UTF-8', {}, 'fr-FR', 'fr_FR', 'FR'],
  ['linux', '', posix('en_US.UTF-8'), 'en-US', 'en_US', 'US'],
  ['linux', '', posix('es_MX.UTF-8'), 'es-MX', 'es_US', 'MX'],
  ['win32', '', wmic('0804'), 'zh-CN', 'zh_CN', 'CN'],
  ['win32', '', wmic('0004'), 'zh-Hans', 'zh_CN', 'HANS'],
  ['win32', '', wmic('7C04'), 'zh-CHT', 'en_US', 'CHT'],
  ['win32', '', wmic('4009'), 'en-IN', 'hi_IN', 'IN'],
  ['darwin', '', { defaults: 'de_DE', locale: 'C\nde_DE\nde_DE.UTF-8' }, 'de-DE', 'de_DE', 'DE'],
  ['linux', 'es_419.UTF-8', {}, 'es-419', 'es_US', '419'],
  ['linux', 'sr_RS@latin', {}, 'sr-RS', 'sr_RS', 'RS'],
  ['linux', '', posix('ca_ES.UTF-8@valencia'), 'ca-ES', 'es_ES', 'ES'],
  // No language and no country of its own: the runtime knows at least the country.
  ['linux', 'C', {}, `en-${region}`, 'en_US', region],
  ['linux', '', posix('C.UTF-8'), `en-${region}`, 'en_US', region],
] as const)('%s with LC_ALL=%s and %j speaks %s', async (system, environment, commands, ...expected) => {
  const [name, code, country] = expected;
  expect(await on(system, environment, commands)).toEqual([name, name, code, country]);
});

test.each([
  ['lacks the tool', 'win32', {}],
  ['has a number that many locales share', 'win32', wmic('1000')],
  ['has another locale than its tools', 'darwin', { defaults: 'en_DE', locale: 'C\nde_DE' }],
] as const)('a system that %s is asked through the runtime', async (_, system, commands) => {
  const [, name, , country] = await on(system, '', commands);
  expect([name, country]).toEqual([`${language}-${region}`, region]);
});

test('the start language is stored once', async () => {
  vi.stubEnv('LC_ALL', 'fr_FR.UTF-8');
  const { settleStartLanguage } = await import('./startLanguage');
  const start = (settings: Record<string, string>) => {
    const written: string[] = [];
    const set = (path: string, code: string) => void written.push(`${path}=${code}`);
    return [settleStartLanguage({ get: (path) => settings[path], set }), ...written];
  };
  expect(start({})).toEqual(['fr_FR', 'my.locale=fr_FR']);
  expect(start({ 'my.LanguageType': 'ja_JP' })).toEqual(['ja_JP', 'my.locale=ja_JP']);
  expect(start({ 'my.locale': 'zz_ZX', 'my.LanguageType': 'ja_JP' })).toEqual(['zz_ZX']);
});
