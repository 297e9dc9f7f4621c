import { PACKET } from '../../common/streamPackets';
import { Composition } from './composition';
import type { ComposedLayout, Order, Report } from './messages';
import { Sender } from './sender';
import { SoundTimes } from './soundTimes';

/** Milliseconds from one whole picture to the next: so long newcomers may have to catch up. */
const WHOLE_PICTURES = 2000;
/** Milliseconds after which a still picture is sent again: players wait for pictures as they do for sound. */
const STILL = 100;
/** Milliseconds by which the sound may come late before there are fewer pictures. */
const LATE = 100;
/** Milliseconds for which a slow computer draws nothing after a picture, at most. */
const LONGEST_REST = 1000;
/** Milliseconds for which the first picture of another size may stand in for those before it. */
const LONGEST_GAP = 1000;
/** Milliseconds from one picture to the next while words come late: players stop without any, and the words with them. */
const SLOWEST = 1000;
/** Pictures that may wait for the encoder. */
const LONGEST_QUEUE = 2;
/** Milliseconds without a picture after which nobody counts on the next one. */
const LONGEST_STOP = 5000;

/** Up to 1920 × 1080 pixels. */
const H264 = 'avc1.42E028';

/** The page has a line to this worker, as to a port. */
const page = self as unknown as MessagePort;
const report = (message: Report) => page.postMessage(message);
const failed = (error: unknown) => report({ kind: 'failed', message: String(error) });

const composition = new Composition(failed);
const start = performance.now();
const now = () => performance.now() - start;

let sender: Sender;
let isHeard: boolean;
let layout: ComposedLayout | undefined;
let number = 0;
let isWholeDue = true;
let lastWhole = 0;
let lastPicture = 0;
let timer: ReturnType<typeof setInterval> | undefined;
/** When pictures could last be sent. */
let lastThrough = 0;
/** What the page knows. */
let isToldOnAir = false;
/** The number of the layout whose first picture has been sent. */
let sent = 0;

const bytesOf = (source: AllowSharedBufferSource | EncodedVideoChunk | EncodedAudioChunk): Uint8Array => {
  if ('copyTo' in source) {
    const bytes = new Uint8Array(source.byteLength);
    source.copyTo(bytes);
    return bytes;
  }
  return ArrayBuffer.isView(source) ? new Uint8Array(source.buffer, source.byteOffset, source.byteLength) : new Uint8Array(source);
};

const tellShown = () => {
  if (sender.isOnAir && sent) report({ kind: 'shown', number: sent });
};

function tellAir(): void {
  const isNow = sender.isOnAir && now() - lastThrough < LONGEST_STOP;
  if (isNow !== isToldOnAir) report({ kind: 'air', isOnAir: (isToldOnAir = isNow) });
}

/** The time of the last picture that was sent. */
let lastSent = -Infinity;

const openPictureEncoder = () =>
  new VideoEncoder({
    output(chunk, metadata) {
      const header = metadata?.decoderConfig?.description;
      let time = chunk.timestamp / 1000;
      restEnd = soundTimes.delay > LATE ? now() + Math.min(now() - time, LONGEST_REST) : 0;
      // Players lose the last picture before another size, and stop where there is none: this one follows it at once.
      if (header && time - lastSent < LONGEST_GAP) time = lastSent + 1;
      lastSent = time;
      if (header) sender.send(PACKET.PICTURE_HEADER, time, bytesOf(header));
      sender.send(chunk.type === 'key' ? PACKET.WHOLE_PICTURE : PACKET.PICTURE, time, bytesOf(chunk));
      if (header) {
        sent = number;
        tellShown();
      }
    },
    error: failed,
  });
let pictures = openPictureEncoder();

/** Until when there are no more pictures: a slow computer has time for words first. */
let restEnd = 0;

/** Everything that this computer sends shares its line. It is told again and again while the words that people hear come late. */
const lateWords = new BroadcastChannel('late words');
let lateEnd = 0;
lateWords.onmessage = () => (lateEnd = now() + SLOWEST);

const soundTimes = new SoundTimes();
const sounds = new AudioEncoder({
  output(chunk, metadata) {
    const time = soundTimes.said(chunk.timestamp / 1000);
    const header = metadata?.decoderConfig?.description;
    if (header) sender.send(PACKET.SOUND_HEADER, time, bytesOf(header));
    sender.send(PACKET.SOUND, time, bytesOf(chunk));
  },
  error: failed,
});

async function listen(parts: ReadableStream<AudioData>): Promise<void> {
  const reader = parts.getReader();
  for (;;) {
    const { value, done } = await reader.read();
    if (done) return;
    if (layout) {
      const { sampleRate, numberOfChannels } = value;
      if (sounds.state === 'unconfigured') {
        sounds.configure({ codec: 'opus', sampleRate, numberOfChannels, bitrate: layout.soundBitrate * 1000 });
      }
      soundTimes.take(value.timestamp / 1000, value.duration / 1000, now());
      sounds.encode(value);
    }
    value.close();
  }
}

function show(given: ComposedLayout): void {
  const { width, height, frameRate, bitrate } = (layout = given);
  composition.show(given);
  // One that changes its size goes on describing the old one too, and players take the wrong one.
  pictures.close();
  pictures = openPictureEncoder();
  pictures.configure({
    codec: H264,
    width,
    height,
    bitrate: bitrate * 1000,
    framerate: frameRate,
    latencyMode: 'realtime',
    avc: { format: 'avc' },
  });
  isWholeDue = true;
  clearInterval(timer);
  timer = setInterval(draw, 1000 / frameRate);
}

function draw(): void {
  const time = now();
  if (time < restEnd) return;
  if (!composition.isNew && !isWholeDue && time - lastPicture < STILL) return;
  const isLate = sender.isLate(layout!.bitrate);
  if (!isLate) lastThrough = time;
  else if (isHeard) lateWords.postMessage(undefined);
  tellAir();
  // The server takes no words before a first picture.
  const isFirst = isWholeDue && !sender.isOnAir;
  const wait = !isFirst && (isLate || time < lateEnd) ? (isHeard ? SLOWEST : Infinity) : 0;
  if (!sender.isOpen || time - lastPicture < wait || pictures.encodeQueueSize > LONGEST_QUEUE) return;
  const keyFrame = isWholeDue || time - lastWhole >= WHOLE_PICTURES;
  if (keyFrame) lastWhole = time;
  isWholeDue = false;
  lastPicture = time;
  const picture = composition.draw(time * 1000);
  pictures.encode(picture, { keyFrame });
  picture.close();
}

page.onmessage = ({ data }: MessageEvent<Order>) => {
  if (data.kind === 'open') {
    ({ isHeard } = data);
    sender = new Sender(data.url, {
      begins: () => (isWholeDue = true),
      onAir() {
        lastThrough = now();
        tellAir();
        tellShown();
      },
      lost: tellAir,
    });
    listen(data.sound).catch(failed);
  } else if (data.kind === 'show') {
    number = data.number;
    show(data.layout);
  } else if (data.kind === 'source') {
    composition.follow(data.source, data.pictures).catch(failed);
  } else {
    clearInterval(timer);
    void sender.stop().then(() => report({ kind: 'stopped' }));
  }
};
