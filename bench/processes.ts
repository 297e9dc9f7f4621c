import { readdirSync, readFileSync } from 'node:fs';

/** What Linux tells of running processes. Whatever has ended meanwhile is left out. */
function read(pid: number | string, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8');
  } catch {
    return '';
  }
}

/** The process and all that it has started, at any remove. */
export function family(root: number): number[] {
  const children = new Map<number, number[]>();
  for (const name of readdirSync('/proc').filter((each) => /^\d+$/.test(each))) {
    // "pid (name) state parent …"; the name may hold anything.
    const parent = Number(read(name, 'stat').split(') ').at(-1)!.split(' ')[1]);
    children.set(parent, [...(children.get(parent) ?? []), Number(name)]);
  }
  const all = [root];
  for (const pid of all) all.push(...(children.get(pid) ?? []));
  return all;
}

/** The program and its arguments. */
export function commandLine(pid: number): string[] {
  return read(pid, 'cmdline').split('\0').filter(Boolean);
}

/** Megabytes that the processes need together: each has its part of what it shares. */
export function memoryOf(pids: readonly number[]): number {
  const sizes = pids.map((pid) => Number(/^Pss:\s+(\d+)/m.exec(read(pid, 'smaps_rollup'))?.[1] ?? 0));
  return sizes.reduce((sum, size) => sum + size, 0) / 1024;
}
