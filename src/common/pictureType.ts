/** How pictures of each kind begin. */
const KINDS: readonly (readonly [type: string, start: string])[] = [
  ['image/jpeg', '\xff\xd8\xff'],
  ['image/png', '\x89PNG'],
  ['image/gif', 'GIF8'],
  ['image/bmp', 'BM'],
  ['image/tiff', 'II*\0'],
  ['image/tiff', 'MM\0*'],
];

/** The kind of picture that begins with these bytes, of which four are enough; nothing for other content. */
export function pictureType(bytes: Uint8Array): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, 4));
  return KINDS.find(([, beginning]) => start.startsWith(beginning))?.[0];
}

/** The same for a file, whatever its name says. */
export async function pictureTypeOf(file: Blob): Promise<string | undefined> {
  return pictureType(new Uint8Array(await file.slice(0, 4).arrayBuffer()));
}
