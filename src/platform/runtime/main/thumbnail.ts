/** An image as X11 gives it: four bytes a pixel, in the order blue, green, red. */
export interface Pixels {
  width: number;
  height: number;
  data: Buffer;
}

const HEAD = 54;

/** A small copy, at most as wide and as high as this, as a file that browsers show (BMP). */
export function thumbnail({ width, height, data }: Pixels, most: { width: number; height: number }): Buffer {
  const scale = Math.max(1, width / most.width, height / most.height);
  const [across, down] = [width, height].map((size) => Math.max(1, Math.floor(size / scale))) as [number, number];
  const line = 4 * Math.ceil((3 * across) / 4);
  const file = Buffer.alloc(HEAD + line * down);
  file.write('BM');
  file.writeUInt32LE(file.length, 2);
  file.writeUInt32LE(HEAD, 10);
  file.writeUInt32LE(40, 14);
  file.writeInt32LE(across, 18);
  // Below zero: the first line is the upper one.
  file.writeInt32LE(-down, 22);
  file.writeUInt16LE(1, 26);
  file.writeUInt16LE(24, 28);

  for (let y = 0; y < down; y++) {
    const [top, bottom] = [Math.floor(y * scale), Math.floor((y + 1) * scale)];
    for (let x = 0; x < across; x++) {
      const [left, right] = [Math.floor(x * scale), Math.floor((x + 1) * scale)];
      let [blue, green, red] = [0, 0, 0];
      for (let row = top; row < bottom; row++) {
        for (let at = 4 * (row * width + left), end = at + 4 * (right - left); at < end; at += 4) {
          blue += data[at]!;
          green += data[at + 1]!;
          red += data[at + 2]!;
        }
      }
      const count = (right - left) * (bottom - top);
      const at = HEAD + y * line + 3 * x;
      file[at] = blue / count;
      file[at + 1] = green / count;
      file[at + 2] = red / count;
    }
  }
  return file;
}
