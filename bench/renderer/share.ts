/*
 * Switches a canvas between white and black and times when two videos show the change: one behind
 * two meshes, the other behind two bare peer connections. Both carry the same track within this
 * page, and both are timed from the same start. Signals and candidates are handed over by direct
 * calls, so no server takes part in that. The connections are made first, then the rounds run one
 * after another.
 */
import { openMesh } from '@/platform/media/renderer/mesh';
import { sentAs } from '@/platform/media/renderer/screen';
import type { Source } from '@/platform/media/renderer/types';
import { openViews } from '@/platform/media/renderer/views';
import { connect } from '@/platform/runtime/renderer';
import { RESULT } from '../messages';
import { median } from '../report';

/**
 * Rounds 0 to 10 are dropped below, which leaves 39 times for each median.
 */
const ROUNDS = 50;
/** Milliseconds between two changes: more than a picture takes. */
const PAUSE = 330;
const SIZE = { width: 1600, height: 900 };
/** As the meeting server wants it. */
const PROFILE = { width: 1920, height: 1080, frameRate: 5, bitrate: 1500 };

const page = await connect();
const log = { info: () => undefined, error: console.error };
const place = document.getElementById('app')!;
place.style.cssText = 'display: flex; width: 640px; height: 360px';

const canvas = Object.assign(document.createElement('canvas'), SIZE);
const context = canvas.getContext('2d')!;
/**
 * Fills with the colour that was set last, so the interval repeats the current picture every 200
 * ms (1000 / 5) and never changes it.
 */
const paint = () => context.fillRect(0, 0, SIZE.width, SIZE.height);
// A captured screen gives pictures while nothing changes, too.
setInterval(paint, 1000 / PROFILE.frameRate);
const track = canvas.captureStream(PROFILE.frameRate).getVideoTracks()[0]!;
// As browsers treat what is captured of a screen.
track.contentHint = 'detail';

/**
 * A source without a track that never reports a change. Its `onChange` still returns a function,
 * for whoever unsubscribes.
 */
const OFF: Source = { track: undefined, onChange: () => () => undefined };
const screen: Source = { ...OFF, track, profile: sentAs(PROFILE) };
/**
 * `send` names `viewer`, which is set only by the next statement, so the mesh must not signal
 * while it is being opened.
 */
const sharer = openMesh({
  uid: '1',
  sources: { microphone: OFF, camera: OFF, screen },
  send: (_to, signal) => viewer.receive('1', signal),
  log,
});
const viewer = openMesh({ uid: '3', sources: { microphone: OFF, camera: OFF }, send: (_to, signal) => sharer.receive('3', signal), log });
// Each side is told the other's two ids. The shared screen goes by the second one, so '2' is what
// the viewer wants and shows below.
viewer.add({ uid: '1', shareUid: '2' });
sharer.add({ uid: '3', shareUid: '4' });
viewer.want('2', 'high');
openViews().show(viewer.picture('2')!, place, { mode: 'contain' });
const ours = place.querySelector('video')!;

const ends = [new RTCPeerConnection(), new RTCPeerConnection()] as const;
const bare = Object.assign(document.createElement('video'), { autoplay: true, muted: true });
place.append(bare);
// Each end hands its candidates to the other one. The last event has none and is skipped.
ends.forEach((end, index) => (end.onicecandidate = ({ candidate }) => candidate && ends[index ? 0 : 1].addIceCandidate(candidate)));
ends[1].ontrack = ({ streams }) => (bare.srcObject = streams[0]!);
// The stream around the track is what `ontrack` finds as `streams[0]` at the other end.
ends[0].addTrack(track, new MediaStream([track]));
await ends[0].setLocalDescription();
await ends[1].setRemoteDescription(ends[0].localDescription!);
await ends[1].setLocalDescription();
await ends[0].setRemoteDescription(ends[1].localDescription!);

/** Settles when the video shows this brightness. */
function shows(video: HTMLVideoElement, bright: boolean): Promise<number> {
  // The whole picture is scaled down to one pixel, and its red value is enough for black and
  // white: above 127 is bright, so 127 itself still counts as dark.
  const pixel = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
  return new Promise((resolve) => {
    // `now` is on the same clock as `performance.now()` and is fixed before the pixel is read, so
    // reading it adds nothing to this picture's time.
    const look = (now: number) => {
      pixel.drawImage(video, 0, 0, 1, 1);
      if (pixel.getImageData(0, 0, 1, 1).data[0]! > 127 === bright) resolve(now);
      else video.requestVideoFrameCallback(look);
    };
    video.requestVideoFrameCallback(look);
  });
}

const times: Record<'ours' | 'bare', number[]> = { ours: [], bare: [] };
for (let round = 0; round < ROUNDS; round++) {
  // Even rounds are white and odd ones black, so the picture of the round before can't pass for
  // the new one.
  const bright = round % 2 === 0;
  const start = performance.now();
  context.fillStyle = bright ? 'white' : 'black';
  paint();
  const [one, other] = await Promise.all([shows(ours, bright), shows(bare, bright)]);
  // The first pictures wait for the connections.
  if (round > 10) {
    times.ours.push(one - start);
    times.bare.push(other - start);
  }
  await new Promise((resolve) => setTimeout(resolve, PAUSE));
}
page.send(RESULT, { ours: median(times.ours), bare: median(times.bare) });
