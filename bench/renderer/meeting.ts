/*
 * Times how long a guest takes to see the host's picture, through the conference client and over
 * two bare peer connections, all within one page. The host joins once before the rounds and stays,
 * while the guest joins and leaves in each of them. Both ways put their video into the same
 * `place`, which is emptied after each turn, so neither finds the other's picture. The medians of
 * both go out in one message at the end.
 */
import { openCamera } from '@/platform/media/renderer/camera';
import { openComputerSound } from '@/platform/media/renderer/computerSound';
import { createConference } from '@/platform/media/renderer/conference/conference';
import type { Conference, ConfJoinParams, ConfSdkInitInfo } from '@/platform/media/renderer/conference/types';
import { openDevices } from '@/platform/media/renderer/devices';
import { openMesh } from '@/platform/media/renderer/mesh';
import { openMeter } from '@/platform/media/renderer/meter';
import { openMicrophone } from '@/platform/media/renderer/microphone';
import { openScreen } from '@/platform/media/renderer/screen';
import { openViews } from '@/platform/media/renderer/views';
import { openVoice } from '@/platform/media/renderer/voice';
import { connect } from '@/platform/runtime/renderer';
import type { PageLine } from '@/platform/socket/renderer/connection';
import { RESULT, type MeetingMeasure } from '../messages';
import { median } from '../report';

/**
 * Odd, so the median is a value that was measured: of 25 sorted times, the one at index 12.
 */
const ROUNDS = 25;

const page = await connect();
const { server, relay, people, meeting } = page.handed.measure as MeetingMeasure;
const place = document.getElementById('app')!;
place.style.cssText = 'width: 640px; height: 360px';

/** A page has one line to a server; here two people share the page. */
const lineOf = (userId: string): PageLine => ({
  // Sending and subscribing go straight to the page's own line. Only the purpose of a request is
  // changed: "x" becomes "x of" and the user's id, so equal purposes of the two people keep
  // different names.
  send: (...message) => page.send(...message),
  on: (...subscription) => page.on(...subscription),
  ask: ((channel: never, connection: string, purpose: string, address: string) =>
    page.ask(channel, ...([connection, `${purpose} of ${userId}`, address] as never))) as PageLine['ask'],
});

/** The meeting is there already. */
const nothing = () => Promise.reject(new Error('No request is needed'));

/**
 * Sets a conference up for one person without joining yet. The HTTP functions reject, so a request
 * that was made after all would fail instead of passing unnoticed.
 */
function open({ userId, accessToken }: MeetingMeasure['people'][0]): Conference {
  const log = { info: () => undefined, error: console.error };
  const { conference } = createConference({
    line: lineOf(userId),
    server,
    log,
    http: { post: nothing, get: nothing },
    openViews,
    openCamera: () => openCamera(log),
    openDevices: () => openDevices(log),
    openMicrophone: () => openMicrophone(log),
    windowId: page.windowId,
    openScreen: () => openScreen(page, log),
    openComputerSound: () => openComputerSound(page, log),
    openVoice,
    openMesh: (options) => openMesh({ ...options, log }),
    openMeter,
    report: () => undefined,
  });
  const userInfo = { userId, accessToken, deviceId: 'bench', terminalType: 1 } as ConfSdkInitInfo['userInfo'];
  conference.initSdk({ userInfo, envInfo: { env: 0, appId: '', serviceId: '', appVer: '1.0.9.300' } });
  return conference;
}

/**
 * Settles with the next picture that the video presents, so it has to be called before the picture
 * that counts.
 */
const firstPicture = (video: HTMLVideoElement) =>
  new Promise<void>((resolve) => video.requestVideoFrameCallback(() => resolve()));

const join = (conference: Conference, params: Partial<ConfJoinParams>) =>
  new Promise<void>((resolve) => {
    // Registered before the call, so the event can't be missed. A handler of an earlier round
    // would do no harm, as its promise is settled already.
    conference.onJoinConf(() => resolve());
    const { conferenceId } = meeting;
    // `params` comes last and so wins: the host replaces `code` with its own, the guest passes
    // nothing and keeps the meeting's.
    conference.join({ enableMic: 1, enableCamera: 1, code: meeting.code, conferenceInfo: { conferenceId }, cameraId: null, ...params });
  });

/**
 * The order of `people` decides the roles: the first is the host, the second the guest.
 */
const [host, guest] = people.map(open) as [Conference, Conference];
await join(host, { code: meeting.hostCode });

/**
 * The time of this covers joining, finding the other person and the first picture. The video has
 * to be in `place` as soon as `renderVideo` returns, because it is looked up right after.
 */
async function meet(): Promise<void> {
  await join(guest, {});
  // The default keeps the destructuring from throwing while the list is empty.
  const [{ mediaUid: uid } = { mediaUid: '' }] = guest.getUserList();
  guest.renderVideo({ uid, renderView: place });
  await firstPicture(place.querySelector('video')!);
}

const leave = () => new Promise<unknown>((resolve) => guest.leaveConference(false, resolve));

/** The least that two pages need: they tell each other over the relay how to be reached. */
const socket = new WebSocket(relay);
// A socket that is still connecting throws on `send`, so the rounds wait for it once and then
// share it.
await new Promise((resolve) => (socket.onopen = resolve));
// As the client takes its camera.
const stream = await navigator.mediaDevices.getUserMedia({ video: { width: 640, height: 360, frameRate: 15 }, audio: true });
/**
 * Kept outside the function, because the loop below closes the pair that the latest round has
 * made.
 */
let ends: RTCPeerConnection[] = [];

/**
 * Both ends live here, and what they tell each other comes back over the one socket, where `to`
 * picks the end it is meant for. Each end sends the same camera and microphone tracks, but only
 * the first one's incoming video is shown.
 */
async function meetBare(): Promise<void> {
  ends = [new RTCPeerConnection(), new RTCPeerConnection()];
  const describe = async (from: number) => {
    // Without an argument the browser makes what the state calls for: an offer at end 0, which
    // starts, and an answer at end 1, which has just received that offer.
    await ends[from]!.setLocalDescription();
    socket.send(JSON.stringify({ to: 1 - from, description: ends[from]!.localDescription }));
  };
  socket.onmessage = async ({ data }) => {
    const { to, description, candidate } = JSON.parse(data as string);
    if (candidate) return void ends[to]!.addIceCandidate(candidate);
    await ends[to]!.setRemoteDescription(description);
    // Only an offer is answered. The answer that reaches end 0 ends the exchange.
    if (description.type === 'offer') await describe(to);
  };
  // Tracks and handlers have to be there before the first description, as the offer lists only
  // what has been added by then.
  for (const [from, end] of ends.entries()) {
    for (const track of stream.getTracks()) end.addTrack(track, stream);
    end.onicecandidate = ({ candidate }) => candidate && socket.send(JSON.stringify({ to: 1 - from, candidate }));
  }
  const video = Object.assign(document.createElement('video'), { autoplay: true, muted: true });
  place.append(video);
  // Asked for before the connection starts, so the very first picture counts.
  const shown = firstPicture(video);
  ends[0]!.ontrack = ({ track }) => {
    if (track.kind === 'video') video.srcObject = new MediaStream([track]);
  };
  await describe(0);
  await shown;
}

const times: Record<'meeting' | 'bare', number[]> = { meeting: [], bare: [] };
for (let round = 0; round < ROUNDS; round++) {
  // Both take turns within a round, so a machine that gets slower or faster meanwhile affects both
  // alike.
  for (const [name, work, end] of [
    ['meeting', meet, leave],
    ['bare', meetBare, () => ends.forEach((each) => each.close())],
  ] as const) {
    const start = performance.now();
    await work();
    // Taken before `end`, so leaving and closing don't count.
    times[name].push(performance.now() - start);
    await end();
    // Otherwise `meet` would find the video of an earlier turn, which comes first in `place`.
    place.replaceChildren();
  }
}
page.send(RESULT, { meeting: median(times.meeting), bare: median(times.bare) });
