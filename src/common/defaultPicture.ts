/** By the last digit of the id, modulo 5. */
const PICTURES = ['ic_tx1', 'ic_tx3', 'ic_tx2', 'ic_tx4', 'ic_tx5'].map((name) => `static/img/${name}@2x.png`);

/** The picture of a user who has none; empty for an id that doesn't end with a digit. */
export function getDefultUrl(userId: string | number | null | undefined): string {
  const digit = String(userId || 0).slice(-1);
  return /\d/.test(digit) ? PICTURES[Number(digit) % 5]! : '';
}
