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

/** Changes pictures, one after the other. */
export class Retoucher {
  readonly #beautician = new Beautician();
  readonly #original = open(1, 1);
  readonly #picture = open(1, 1);
  readonly #room = open(1, SMALL);
  #findPerson?: ReturnType<typeof loadPersonFinder>;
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

  /** In the size in which it is meant to be seen: the camera may give another one. */
  async #read(frame: VideoFrame): Promise<ImageData> {
    const { width, height } = frame.visibleRect!;
    if (this.#image.width !== width || this.#image.height !== height) this.#image = new ImageData(width, height);
    // Drawing the frame itself takes twice as long, and five times the memory.
    await frame.copyTo(this.#image.data, { format: 'RGBA' });
    const { canvas } = this.#picture;
    if (canvas.width === width && canvas.height === height) return this.#image;
    resize(this.#original.canvas, width, height);
    this.#original.putImageData(this.#image, 0, 0);
    this.#picture.drawImage(this.#original.canvas, 0, 0, canvas.width, canvas.height);
    return this.#picture.getImageData(0, 0, canvas.width, canvas.height);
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
