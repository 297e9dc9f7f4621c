import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { DeviceRecord } from '../common/device';

const ID_FILE = 'device-id';

/** What each system says about the machine: the hardware's id first, then its own, both possibly empty. */
const SYSTEMS: Partial<Record<NodeJS.Platform, () => Promise<{ ids: string[]; model: string }>>> = {
  async linux() {
    const dmi = '/sys/class/dmi/id';
    // Only root may read the first one.
    const ids = [`${dmi}/product_uuid`, '/etc/machine-id', '/var/lib/dbus/machine-id'];
    return { ids: await Promise.all(ids.map(textOf)), model: await textOf(`${dmi}/product_name`) };
  },
  async darwin() {
    const output = await outputOf('ioreg', '-rd1', '-c', 'IOPlatformExpertDevice');
    const value = (name: string) => new RegExp(`"${name}" = <?"([^"]*)"`).exec(output)?.[1] ?? '';
    return { ids: [value('IOPlatformUUID')], model: value('model') };
  },
  async win32() {
    const [product, machine] = await Promise.all([
      outputOf(
        'powershell.exe',
        '-NoProfile',
        '-NonInteractive',
        '-Command',
        'Get-CimInstance Win32_ComputerSystemProduct | ForEach-Object { $_.UUID; $_.Name }',
      ),
      outputOf('reg.exe', 'query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'),
    ]);
    const [hardware = '', model = ''] = product.split(/\r?\n/).map((line) => line.trim());
    return { ids: [hardware, /REG_SZ\s+(\S+)/.exec(machine)?.[1] ?? ''], model };
  },
};

/** Reads the machine's record. Where it has no id at all, one is made once and kept in the user-data folder. */
export function deviceReader(userData: string, system = SYSTEMS[process.platform]): () => Promise<DeviceRecord> {
  return async () => {
    const { ids, model } = system ? await system() : { ids: [], model: '' };
    return { uuid: ids.find(isId) ?? (await ownId(join(userData, ID_FILE))), model };
  };
}

/** Firmware without an id of its own often says only zeros or only ones. */
function isId(id: string): boolean {
  return /[^0f-]/i.test(id);
}

async function ownId(path: string): Promise<string> {
  const kept = await textOf(path);
  if (kept) return kept;
  const id = randomUUID();
  await writeFile(path, id);
  return id;
}

async function textOf(path: string): Promise<string> {
  return (await readFile(path, 'utf8').catch(() => '')).trim();
}

async function outputOf(file: string, ...args: string[]): Promise<string> {
  const run = promisify(execFile)(file, args, { windowsHide: true, timeout: 10_000 });
  return run.then(({ stdout }) => stdout).catch(() => '');
}
