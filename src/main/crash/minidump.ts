/** Parts of a dump by the numbers of its format. */
const STREAM = { threads: 3, modules: 4, memory: 5, exception: 6, allMemory: 9 } as const;

/** Size of one entry. */
const ENTRY = { thread: 48, module: 108, region: 16 } as const;

/** Bytes of a processor's state that hold addresses and small numbers; wide registers, which texts pass through, follow. */
const ADDRESS_REGISTERS = 272;

const WORD = 8;

interface Range {
  start: number;
  size: number;
}

/** Memory of the crashed page, and where it stands in the dump. */
interface Region extends Range {
  at: number;
}

/**
 * The dump without the page's content. Of the memory in it only those words stay that point into a program file or a
 * stack, which is all that finding the crash's place takes: tokens, passwords and messages are gone.
 */
export function withoutContent(dump: Buffer): Buffer {
  if (dump.toString('latin1', 0, 4) !== 'MDMP') throw new Error('This is no crash dump');
  const clean = Buffer.from(dump);
  const streams = new Map<number, number>();
  const directory = dump.readUInt32LE(12);
  for (let index = 0; index < dump.readUInt32LE(8); index++) {
    const entry = directory + 12 * index;
    streams.set(dump.readUInt32LE(entry), dump.readUInt32LE(entry + 8));
  }
  if (streams.has(STREAM.allMemory)) throw new Error('The crash dump holds all of the page');

  const entriesOf = (stream: number, size: number): number[] => {
    const at = streams.get(stream);
    return at === undefined ? [] : Array.from({ length: dump.readUInt32LE(at) }, (_, index) => at + 4 + size * index);
  };
  const regionAt = (at: number): Region => ({
    start: Number(dump.readBigUInt64LE(at)),
    size: dump.readUInt32LE(at + 8),
    at: dump.readUInt32LE(at + 12),
  });
  const clearContext = (at: number) => {
    const [size, place] = [dump.readUInt32LE(at), dump.readUInt32LE(at + 4)];
    if (size > ADDRESS_REGISTERS) clean.fill(0, place + ADDRESS_REGISTERS, place + size);
  };

  const threads = entriesOf(STREAM.threads, ENTRY.thread);
  const stacks = threads.map((thread) => regionAt(thread + 24));
  const modules = entriesOf(STREAM.modules, ENTRY.module).map((module) => ({
    start: Number(dump.readBigUInt64LE(module)),
    size: dump.readUInt32LE(module + 8),
  }));
  for (const thread of threads) clearContext(thread + 40);
  const exception = streams.get(STREAM.exception);
  if (exception !== undefined) clearContext(exception + 160);
  for (const region of [...stacks, ...entriesOf(STREAM.memory, ENTRY.region).map(regionAt)]) {
    clearRegion(clean, region, [...modules, ...stacks]);
  }
  return clean;
}

function clearRegion(dump: Buffer, { start, size, at }: Region, known: readonly Range[]): void {
  const first = (WORD - (start % WORD)) % WORD;
  dump.fill(0, at, at + Math.min(first, size));
  for (let offset = first; offset < size; offset += WORD) {
    const place = at + offset;
    const isWhole = offset + WORD <= size;
    const word = isWhole ? Number(dump.readBigUInt64LE(place)) : 0;
    if (!known.some((range) => word >= range.start && word < range.start + range.size)) {
      dump.fill(0, place, at + Math.min(offset + WORD, size));
    }
  }
}
