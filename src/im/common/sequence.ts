type Sequence = string | number | null | undefined;

/** Orders sequence numbers of any length. One that is missing belongs to a message that has none yet: it comes last. */
export function compareSeq(a: Sequence, b: Sequence): number {
  const [first, second] = [a, b].map((seq) => (seq === null || seq === undefined || seq === '' ? undefined : BigInt(seq)));
  if (first === second) return 0;
  if (first === undefined) return 1;
  return second === undefined || first < second ? -1 : 1;
}

/** The number after the given one. */
export function nextSeq(seq: Sequence): string {
  return String(BigInt(seq || 0) + 1n);
}
