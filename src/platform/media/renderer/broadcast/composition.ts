import type { ComposedLayout } from './messages';

type Place = Pick<ComposedLayout['pictures'][0], 'x' | 'y' | 'width' | 'height' | 'isWhole'>;

/** Milliseconds. While two pictures of a device are held, as by two streams, the browser gives no other one to anybody. */
const LONGEST_HELD = 200;

/** One picture made of several, each of which may come and go. */
export class Composition {
  readonly #canvas = new OffscreenCanvas(2, 2);
  readonly #context = this.#canvas.getContext('2d', { alpha: false, willReadFrequently: true })!;
  readonly #latest = new Map<number, VideoFrame>();
  readonly #readers = new Map<number, ReadableStreamDefaultReader<VideoFrame>>();
  readonly #placeholders = new Map<string, ImageBitmap | undefined>();
  #layout?: ComposedLayout;
  /** Something has changed since the last `draw`. */
  isNew = false;

  constructor(private readonly failed: (error: unknown) => void) {}

  show(layout: ComposedLayout): void {
    this.#layout = layout;
    Object.assign(this.#canvas, { width: layout.width, height: layout.height });
    for (const { placeholder } of layout.pictures) if (placeholder) void this.#load(placeholder);
    this.isNew = true;
  }

  /** Takes the pictures of a source from now on; none while it is off. */
  async follow(source: number, pictures?: ReadableStream<VideoFrame>): Promise<void> {
    void this.#readers.get(source)?.cancel();
    this.#readers.delete(source);
    this.#keep(source, undefined);
    if (!pictures) return;
    const reader = pictures.getReader();
    this.#readers.set(source, reader);
    for (;;) {
      const { value, done } = await reader.read();
      if (done) return;
      if (this.#readers.get(source) === reader) {
        this.#keep(source, value);
        setTimeout(() => this.#giveBack(source, value), LONGEST_HELD);
      } else value.close();
    }
  }

  /** Goes on with a copy where no other picture has come. */
  #giveBack(source: number, picture: VideoFrame): void {
    if (this.#latest.get(source) !== picture) return;
    const canvas = new OffscreenCanvas(picture.displayWidth, picture.displayHeight);
    canvas.getContext('2d', { alpha: false, willReadFrequently: true })!.drawImage(picture, 0, 0);
    this.#latest.set(source, new VideoFrame(canvas, { timestamp: picture.timestamp }));
    picture.close();
  }

  /** `timestamp`: microseconds. The caller closes the picture. */
  draw(timestamp: number): VideoFrame {
    const { width, height, background, pictures } = this.#layout!;
    this.#context.fillStyle = background;
    this.#context.fillRect(0, 0, width, height);
    for (const { source, placeholder, ...place } of pictures) {
      const frame = source === undefined ? undefined : this.#latest.get(source);
      if (frame) this.#fill(frame, frame.displayWidth, frame.displayHeight, place);
      else {
        const picture = this.#placeholders.get(placeholder ?? '');
        if (picture) this.#fill(picture, picture.width, picture.height, place);
      }
    }
    this.isNew = false;
    return new VideoFrame(this.#canvas, { timestamp });
  }

  /** The picture keeps its shape. */
  #fill(picture: CanvasImageSource, width: number, height: number, place: Place): void {
    if (place.isWhole) {
      this.#context.fillStyle = 'black';
      this.#context.fillRect(place.x, place.y, place.width, place.height);
      const scale = Math.min(place.width / width, place.height / height);
      const [w, h] = [width * scale, height * scale];
      this.#context.drawImage(picture, place.x + (place.width - w) / 2, place.y + (place.height - h) / 2, w, h);
      return;
    }
    const scale = Math.min(width / place.width, height / place.height);
    const [w, h] = [place.width * scale, place.height * scale];
    this.#context.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h, place.x, place.y, place.width, place.height);
  }

  #keep(source: number, picture: VideoFrame | undefined): void {
    this.#latest.get(source)?.close();
    if (picture) this.#latest.set(source, picture);
    else this.#latest.delete(source);
    this.isNew = true;
  }

  async #load(address: string): Promise<void> {
    if (this.#placeholders.has(address)) return;
    this.#placeholders.set(address, undefined);
    try {
      const response = await fetch(address);
      this.#placeholders.set(address, await createImageBitmap(await response.blob()));
      this.isNew = true;
    } catch (error) {
      this.#placeholders.delete(address);
      this.failed(error);
    }
  }
}
