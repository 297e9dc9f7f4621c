import mpegts from 'mpegts.js';
import { PACKET, PACKET_HEAD, type PacketKind } from '@/platform/media/common/streamPackets';
import { openBroadcast } from '@/platform/media/renderer/broadcast';
import { partsOf } from '@/platform/media/renderer/trackParts';
import { openLivePlayer } from '@/platform/media/renderer/livePlayer';
import { openMixer } from '@/platform/media/renderer/mixer';
import { connect } from '@/platform/runtime/renderer';
import { PLAY_ADDRESS, RESULT, type LiveMeasure } from '../messages';
import { median } from '../report';

/** Milliseconds for which a player may come in step, and for which its delay is measured then. */
const SETTLING = 8_000;
const MEASURED = 10_000;

const page = await connect();
const { push, relay } = page.handed.measure as LiveMeasure;
const log = { info: () => undefined, error: console.error };

/** The picture tells when it was taken: the time's lowest bits as white and black fields. */
const WIDTH = 640;
const HEIGHT = 360;
const BITS = 16;
const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
const context = canvas.getContext('2d')!;
setInterval(() => {
  const time = Math.round(performance.now());
  for (let bit = 0; bit < BITS; bit++) {
    context.fillStyle = (time >> bit) & 1 ? '#fff' : '#000';
    context.fillRect((bit * WIDTH) / BITS, 0, WIDTH / BITS, HEIGHT);
  }
}, 50);
const [track] = canvas.captureStream(20).getVideoTracks() as [MediaStreamTrack];

const reader = new OffscreenCanvas(BITS, 1).getContext('2d', { willReadFrequently: true })!;

/** Milliseconds since the picture that the video shows was taken. */
function delayOf(video: HTMLVideoElement): number {
  reader.drawImage(video, 0, video.videoHeight / 4, video.videoWidth, video.videoHeight / 2, 0, 0, BITS, 1);
  const { data } = reader.getImageData(0, 0, BITS, 1);
  let time = 0;
  for (let bit = 0; bit < BITS; bit++) if (data[4 * bit]! > 127) time |= 1 << bit;
  return (Math.round(performance.now()) - time + 2 ** BITS) % 2 ** BITS;
}

async function measure(play: (video: HTMLVideoElement) => () => void): Promise<number> {
  const video = Object.assign(document.createElement('video'), { autoplay: true, muted: true });
  video.style.cssText = 'width: 300px; height: 168px';
  document.getElementById('app')!.append(video);
  const end = play(video);
  await new Promise((resolve) => setTimeout(resolve, SETTLING));
  const delays: number[] = [];
  for (const last = performance.now() + MEASURED; performance.now() < last; ) {
    await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    delays.push(delayOf(video));
  }
  end();
  video.remove();
  return median(delays);
}

const SIZE = { width: 300, height: 168 };
const QUALITY = { frameRate: 30, bitrate: 800 };

async function measureLesson(): Promise<number> {
  const mixer = openMixer();
  const broadcast = openBroadcast({ url: push, sound: mixer.track, log });
  const source = { track, onChange: () => () => undefined };
  const pictures = [{ source, x: 0, y: 0, ...SIZE }];
  await broadcast.show({ ...SIZE, ...QUALITY, soundBitrate: 128, background: '#000', pictures });
  const url = await page.ask(PLAY_ADDRESS);
  const delay = await measure((video) => {
    const player = openLivePlayer(video, log);
    player.load(url);
    return () => player.close();
  });
  await broadcast.stop();
  mixer.close();
  return delay;
}

/** The least that two pages need for the same stream. */
async function measureBare(): Promise<number> {
  const socket = new WebSocket(relay);
  await new Promise((resolve) => (socket.onopen = resolve));
  const send = (kind: PacketKind, timestamp: number, data: Uint8Array) => {
    const packet = new Uint8Array(PACKET_HEAD + data.length);
    new DataView(packet.buffer).setUint8(0, kind);
    new DataView(packet.buffer).setUint32(1, timestamp / 1000);
    packet.set(data, PACKET_HEAD);
    socket.send(packet);
  };
  let start: number | undefined;
  const encoder = new VideoEncoder({
    output(chunk, metadata) {
      const data = new Uint8Array(chunk.byteLength);
      chunk.copyTo(data);
      start ??= chunk.timestamp;
      const header = metadata?.decoderConfig?.description as ArrayBuffer | undefined;
      if (header) send(PACKET.PICTURE_HEADER, 0, new Uint8Array(header));
      send(chunk.type === 'key' ? PACKET.WHOLE_PICTURE : PACKET.PICTURE, chunk.timestamp - start, data);
    },
    error: console.error,
  });
  encoder.configure({
    ...SIZE,
    codec: 'avc1.42E01F',
    bitrate: QUALITY.bitrate * 1000,
    framerate: QUALITY.frameRate,
    latencyMode: 'realtime',
    avc: { format: 'avc' },
  });
  const pictures = partsOf<VideoFrame>(track).getReader();
  let isOver = false;
  void (async () => {
    for (let count = 0; !isOver; count++) {
      const { value } = await pictures.read();
      encoder.encode(value!, { keyFrame: count % 40 === 0 });
      value!.close();
    }
  })();
  const delay = await measure((video) => {
    const source = { type: 'flv', isLive: true, hasAudio: false, url: relay.replace('ws', 'http') };
    const player = mpegts.createPlayer(source, { enableStashBuffer: false, liveSync: true });
    player.attachMediaElement(video);
    player.load();
    return () => player.destroy();
  });
  isOver = true;
  socket.close();
  return delay;
}

page.send(RESULT, { bare: await measureBare(), lesson: await measureLesson() });
