import { connectLiveCast, LIVE_STREAM, LiveCast, type LiveCastInitInfo, type LiveCastResult } from '@/platform/media/renderer/liveCast';
import { openLivePlayer } from '@/platform/media/renderer/livePlayer';
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { colourIn, toneOf } from './senses';

let cast: LiveCast;
/** The names of what the lesson has told. */
export const events: string[] = [];

/** Gives a client's page the live cast as its lesson's window has it. */
export async function open(line: PageRuntime, server: string, accessToken: string, liveRoomId: string): Promise<void> {
  connectLiveCast({ line, server, openLog: () => console });
  const info = { accessToken, liveRoomId, appVer: '1.0.9.300', devType: 'Windows', terminalType: '1', imConfig: { clientId: 'pc' } };
  cast = new LiveCast({ logger: console, ...info } as unknown as LiveCastInitInfo);
  for (const name of ['onEndLiveNotify', 'onPauseLiveNotify', 'onWebsocketReconnected', 'onStartCdnLiveNotify'] as const) {
    cast[name](() => void events.push(name));
  }
  await new Promise((resolve) => cast.init(1, resolve));
}

const ask = (call: (done: (result: LiveCastResult) => void) => void) =>
  new Promise<number>((resolve) => call(({ code }) => resolve(code)));

let uid: number | undefined;
export const teach = () =>
  new Promise<number>((resolve) => {
    cast.joinAndStartLiveCast({ enableCamera: false, enableMic: false, forceJoin: false }, ({ code, result }) => {
      uid = result?.rtc?.mediaUid;
      resolve(code);
    });
  });
export const attend = () => ask((done) => cast.joinLiveRoom(done, { forceJoin: false }));
export const turnCamera = (on: 0 | 1) => ask((done) => cast.enableLocalVideoStream(on, done));
export const turnMicrophone = (on: 0 | 1) => ask((done) => cast.enableLocalAudioStream(on, done));
export const pause = () => ask((done) => cast.pauseLiveCast(done));
export const end = () => ask((done) => cast.stopLiveCast(true, done));

const camera = { streamId: LIVE_STREAM.CAMERA, stopStream: false };

/** The camera, as wide as this. */
export function goOnAir(placeholderImageUrl?: string, width = 300): Promise<number> {
  const region = { xPos: 0, yPos: 0, width, height: 169, zIndex: 0 };
  const videoOptions = {
    canvas: { width, height: 169, color: 0 },
    codecProfile: 'high',
    frameRate: 30,
    bitrate: 800,
    seiExtraInfo: '',
    layout: [{ rtcStreamUid: uid!, region, placeholderImageUrl, content: 'main' }],
  };
  const audioOptions = { codecProfile: 'HE-AAC', sampleRate: 48_000, bitrate: 128 };
  const cdnLiveConverter = { ...camera, transcodeOptions: { audioOptions, videoOptions } };
  return ask((done) => cast.updateCdnLive({ cdnLiveConverter }, done));
}
export const goOffAir = () => ask((done) => cast.updateCdnLive({ cdnLiveConverter: { ...camera, stopStream: true } }, done));

const video = Object.assign(document.createElement('video'), { autoplay: true, playsInline: true });
// Browsers only play what can be seen.
Object.assign(video.style, { position: 'fixed', inset: '0 auto auto 0', width: '300px', height: '169px', zIndex: '9999' });
const player = openLivePlayer(video, console);
player.on('broken', () => void setTimeout(watch, 500));

/** Plays the camera's stream, also after a break. Answers whether there is one. */
export async function watch(): Promise<boolean> {
  document.body.append(video);
  const infos = await new Promise<string | undefined>((resolve) => {
    cast.queryCDNLive(({ result }) => {
      const info = result?.cdnLive.cdnLiveInfos.find(({ streamId }) => streamId === LIVE_STREAM.CAMERA);
      resolve(info?.cdnLivePlay?.playUrls[0]?.url);
    });
  });
  if (infos) player.load(infos);
  else setTimeout(watch, 500);
  return !!infos;
}

export const seen = () => ({ colour: colourIn(video), width: video.videoWidth });

/** The loudest tone that the stream plays, in hertz; 0 while it is silent. */
export const heard = () => toneOf(video);
