/** Without capitals, and without the dot that tells the two Turkish letters "i" apart. */
const plain = (text: string) => text.toLowerCase().replaceAll('\u0307', '').replaceAll('ı', 'i');

/** Says of a name whether it has in it what somebody typed to find it. */
export function nameSearch(typed: string): (name?: string | null) => boolean {
  const wanted = plain(typed);
  return (name) => plain(name ?? '').includes(wanted);
}
