/*
 * Puts a lesson on air as a tutor does, with camera, microphone and a shared screen, and keeps it
 * there for ten seconds. Each call waits for the one before, because later ones need ids that
 * earlier ones return. The message at the end carries no numbers and only tells that the time is
 * over.
 */
import { connectLiveCast, LIVE_STREAM, LiveCast, type LiveCastInitInfo, type LiveCastResult } from '@/platform/media/renderer/liveCast';
import { SCREEN_QUALITY, screenLayout } from '@/classroom/renderer/lesson/teacher/screenLayout';
import { connect } from '@/platform/runtime/renderer';
import { RESULT, type LiveMeasure } from '../messages';

/** Milliseconds. */
const ON_AIR = 10_000;

const page = await connect();
const { server, accessToken, roomId } = page.handed.measure as LiveMeasure;
const place = document.getElementById('app')!;
place.style.cssText = 'width: 300px; height: 169px';

connectLiveCast({ line: page, server, openLog: () => console });
const logger = { info: () => undefined, error: console.error };
const info = { accessToken, liveRoomId: roomId, appVer: '1.0.9.300', devType: 'Windows', terminalType: '1', imConfig: { clientId: 'pc' } };
const cast = new LiveCast({ logger, ...info } as unknown as LiveCastInitInfo);
/**
 * Turns a call with a callback into a promise. Any code but zero rejects, so 7 gives "Code 7", and
 * as the module awaits each call, it stops there and sends no result.
 */
const ask = <Result>(call: (done: (result: LiveCastResult<Result>) => void) => void) =>
  new Promise<Result>((resolve, reject) => call(({ code, result }) => (code ? reject(new Error(`Code ${code}`)) : resolve(result!))));

await ask((done) => cast.init(1, done));
/**
 * Joins with both devices off; they are switched on one by one below.
 */
const options = { enableCamera: false, enableMic: false, forceJoin: true };
const { rtc } = await ask<{ rtc?: { mediaUid: number } }>((done) => cast.joinAndStartLiveCast(options, done));
cast.enableAudioVolumeIndication(500);
await ask((done) => cast.enableLocalVideoStream(1, done));
await ask((done) => cast.enableLocalAudioStream(1, done));
cast.bindLocalRenderView(place);
/**
 * The one region of the layout has the size of the canvas and starts at 0, 0, so the camera fills
 * the picture.
 */
const size = { width: 300, height: 169 };
const transcodeOptions = {
  audioOptions: { codecProfile: 'HE-AAC', sampleRate: 48_000, bitrate: 128 },
  videoOptions: {
    canvas: { ...size, color: 0 },
    codecProfile: 'high',
    frameRate: 30,
    bitrate: 800,
    seiExtraInfo: '',
    layout: [{ rtcStreamUid: rtc!.mediaUid, region: { xPos: 0, yPos: 0, ...size, zIndex: 0 }, content: 'main' }],
  },
};
await ask((done) => cast.updateCdnLive({ cdnLiveConverter: { streamId: LIVE_STREAM.CAMERA, stopStream: false, transcodeOptions } }, done));

const screenSize = { width: 1920, height: 1080 };
const shareObject = { id: 0, ...screenSize };
const share = { shareType: 'screen', shareObject, encodeParams: { ...screenSize, ...SCREEN_QUALITY } } as const;
/**
 * The share has a media id of its own, which the layout for the screen needs, so the share has to
 * start first.
 */
const { mediaUid } = await ask<{ mediaUid: number }>((done) => cast.startShare(share, done));
await ask((done) => cast.updateCdnLive({ cdnLiveConverter: screenLayout(mediaUid, screenSize) }, done));
await new Promise((resolve) => setTimeout(resolve, ON_AIR));
page.send(RESULT, {});
