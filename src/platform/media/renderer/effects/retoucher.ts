import type { CameraEffects } from '../types';
import { Beautician } from './beauty';
import { loadPersonFinder } from './person';

/** Heights of a picture in pixels for which a radius of blurring is meant, and of the copy that is blurred. */
const MEANT = 360;
const SMALL = 90;

type Picture = CanvasImageSource & { width: number; height: number };

const open = (width: number, height: number) => new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;

/** Even the same size empties a canvas. */
function resize(canvas: OffscreenCanvas, width: number, height: number): void {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
}

/** The image, or an empty one of another size. */
const fitting = (image: ImageData, width: number, height: number) =>
  image.width === width && image.height === height ? image : new ImageData(width, height);

/** The colour in the middle of two. */
const between = (one: number, other: number) => (one & other) + (((one ^ other) >>> 1) & 0x7f7f7f7f);

/** Each pixel is the middle of four neighbours. A canvas takes three times as long. */
function scale(from: ImageData, to: ImageData): void {
  const [source, target] = [new Uint32Array(from.data.buffer), new Uint32Array(to.data.buffer)];
  const [fromWidth, fromHeight, width, height] = [from.width, from.height, to.width, to.height];
  for (let y = 0, at = 0; y < height; y++) {
    const row = Math.floor((y * fromHeight) / height) * fromWidth;
    const next = Math.min(row + fromWidth, (fromHeight - 1) * fromWidth);
    for (let x = 0; x < width; x++) {
      const column = Math.floor((x * fromWidth) / width);
      const beside = Math.min(column + 1, fromWidth - 1);
      const [above, below] = [between(source[row + column]!, source[row + beside]!), between(source[next + column]!, source[next + beside]!)];
      target[at++] = between(above, below);
    }
  }
}

/** Changes pictures, one after the other. */
export class Retoucher {
  readonly #beautician = new Beautician();
  readonly #picture = open(1, 1);
  readonly #room = open(1, SMALL);
  #findPerson?: ReturnType<typeof loadPersonFinder>;
  /** As the camera gives it, and in the size in which it is meant to be seen. */
  #original = new ImageData(1, 1);
  #image = new ImageData(1, 1);

  /** What these effects need is there afterwards. */
  async prepare({ background }: CameraEffects): Promise<void> {
    if (background) await (this.#findPerson ??= loadPersonFinder());
  }

  async retouch(frame: VideoFrame, { beauty, background }: CameraEffects): Promise<VideoFrame> {
    const picture = this.#picture;
    const { displayWidth: width, displayHeight: height } = frame;
    resize(picture.canvas, width, height);
    const image = await this.#read(frame);
    if (beauty) this.#beautician.tint(image, beauty);
    picture.putImageData(image, 0, 0);
    if (background) {
      const person = await (await this.#findPerson!)(picture.canvas);
      const behind = 'blur' in background ? this.#blurRoom(background.blur) : background.picture;
      if (beauty) this.#beautician.smooth(picture, beauty);
      picture.globalCompositeOperation = 'destination-in';
      picture.drawImage(person, 0, 0, width, height);
      picture.globalCompositeOperation = 'destination-over';
      this.#fill(behind);
      picture.globalCompositeOperation = 'source-over';
    } else if (beauty) {
      this.#beautician.smooth(picture, beauty);
    }
    return new VideoFrame(picture.canvas, { timestamp: frame.timestamp });
  }

  async #read(frame: VideoFrame): Promise<ImageData> {
    const { displayWidth, displayHeight, visibleRect } = frame;
    this.#original = fitting(this.#original, visibleRect!.width, visibleRect!.height);
    // Drawing the frame itself takes twice as long, and five times the memory.
    await frame.copyTo(this.#original.data, { format: 'RGBA' });
    if (this.#original.width === displayWidth && this.#original.height === displayHeight) return this.#original;
    this.#image = fitting(this.#image, displayWidth, displayHeight);
    scale(this.#original, this.#image);
    return this.#image;
  }

  #blurRoom(radius: number): OffscreenCanvas {
    const { canvas } = this.#picture;
    const room = this.#room;
    const width = Math.round((SMALL * canvas.width) / canvas.height);
    resize(room.canvas, width, SMALL);
    room.filter = `blur(${(radius * SMALL) / MEANT}px)`;
    room.drawImage(canvas, 0, 0, width, SMALL);
    return room.canvas;
  }

  /** Keeps the shape and cuts the edges. */
  #fill(behind: Picture): void {
    const { width, height } = this.#picture.canvas;
    const scale = Math.min(behind.width / width, behind.height / height);
    const [w, h] = [width * scale, height * scale];
    this.#picture.drawImage(behind, (behind.width - w) / 2, (behind.height - h) / 2, w, h, 0, 0, width, height);
  }
}
