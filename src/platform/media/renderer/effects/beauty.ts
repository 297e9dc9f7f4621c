import type { Beauty } from '../types';

/** Skin is smoothed in a small copy of the picture. */
const WIDTH = 160;
/** Pixels of that copy over which skin becomes even. */
const SMOOTHING = 1.5;
/** Differences in brightness that are a face's own, like eyes and lips, and stay. */
const FEATURE = 16;

/** What each value of red, green and blue becomes. */
function tonesOf({ contrast, lightening, redness }: Beauty): Uint8ClampedArray[] {
  const tone = (level: number) =>
    Uint8ClampedArray.from({ length: 256 }, (_, value) => {
      const x = 0.5 + (value / 255 - 0.5) * (0.8 + 0.2 * contrast);
      return 255 * (x + level * x * (1 - x));
    });
  const others = tone(lightening);
  return [tone(lightening + redness), others, others];
}

/** How surely a colour is one of skin, from 0 to 1: its hue hardly depends on the person or the light. */
function skinAt(red: number, green: number, blue: number): number {
  const cb = -0.169 * red - 0.331 * green + 0.5 * blue;
  const cr = 0.5 * red - 0.419 * green - 0.081 * blue;
  const [x, y] = [(cb + 22) / 16, (cr - 24) / 13];
  // `Math.hypot` takes ten times as long.
  return Math.min(1, Math.max(0, 2 - Math.sqrt(x * x + y * y)));
}

export class Beautician {
  readonly #canvas = new OffscreenCanvas(WIDTH, 1);
  readonly #context = this.#canvas.getContext('2d', { willReadFrequently: true })!;
  #beauty?: Beauty;
  #tones: Uint8ClampedArray[] = [];

  /** Lightens a picture. */
  tint({ data }: ImageData, beauty: Beauty): void {
    if (beauty !== this.#beauty) this.#tones = tonesOf((this.#beauty = beauty));
    const [red, green, blue] = this.#tones as [Uint8ClampedArray, Uint8ClampedArray, Uint8ClampedArray];
    for (let at = 0; at < data.length; at += 4) {
      data[at] = red[data[at]!]!;
      data[at + 1] = green[data[at + 1]!]!;
      data[at + 2] = blue[data[at + 2]!]!;
    }
  }

  /** Lays even skin over the picture's own. */
  smooth(picture: OffscreenCanvasRenderingContext2D, { smoothness }: Beauty): void {
    const { width, height } = picture.canvas;
    const rows = Math.round((WIDTH * height) / width);
    if (this.#canvas.height !== rows) this.#canvas.height = rows;
    const context = this.#context;
    context.globalCompositeOperation = 'copy';
    context.drawImage(picture.canvas, 0, 0, WIDTH, rows);
    const own = context.getImageData(0, 0, WIDTH, rows).data;
    context.filter = `blur(${SMOOTHING}px)`;
    context.drawImage(this.#canvas, 0, 0);
    context.filter = 'none';
    const even = context.getImageData(0, 0, WIDTH, rows);
    const { data } = even;
    for (let at = 0; at < data.length; at += 4) {
      const [red, green, blue] = [data[at]!, data[at + 1]!, data[at + 2]!];
      const difference = Math.abs(own[at]! - red) + Math.abs(own[at + 1]! - green) + Math.abs(own[at + 2]! - blue);
      data[at + 3] = 255 * smoothness * skinAt(red, green, blue) * Math.max(0, 1 - difference / 3 / FEATURE);
    }
    context.putImageData(even, 0, 0);
    picture.drawImage(this.#canvas, 0, 0, width, height);
  }
}
