import { setTimeout as delay } from 'node:timers/promises';
import { launch, type Browser, type Page } from 'puppeteer-core';
import { READY_MADE_PASSWORD } from '../service/record';
import { testClient } from '../service/testing';
import type { Client } from '../test/support/client';
import { newMeeting } from '../test/support/meetingRoom';
import { enter, isIn } from '../test/support/signIn';
import { testBrowser } from '../test/support/testDevices';
import { Clients } from './clients';
import { compare, type Print } from './report';

/** The host, who is measured, and three guests. The last one is new: whoever signs in twice is signed out where they were. */
const PEOPLE = [
  ['lena', 'Lena Brook'],
  ['omar', 'Omar Fields'],
  ['mei', 'Mei Rivers'],
  ['ava', 'Ava Lake'],
] as const;
const SETTLING = 10_000;
const MEASURED = 15_000;
const WINDOW = { width: 1200, height: 675 };

/** A meeting window with four people, against a bare page with the same streams, each with all of its browser. */
export async function run(print: Print): Promise<void> {
  await Clients.lend(async (clients) => {
    const program = testBrowser(clients.folder, { colour: [200, 60, 60], tone: 500 });
    const { address } = await clients.serve();
    const value = await timeOfMeeting(clients, address, program);
    const baseline = await timeOfBarePage(address, program);
    const against = 'a bare page with the same streams';
    print(compare({ measure: 'a second of a meeting window with four people', value, baseline, unit: 'ms', against, aim: { times: 1.5 } }));
  });
}

/** The guests stay: a busy computer takes longer for the same, and so it is about as busy beside the bare page. */
async function timeOfMeeting(clients: Clients, address: string, program: string): Promise<number> {
  await testClient(address).create(...PEOPLE[3], READY_MADE_PASSWORD);
  const open = await newMeeting(address, 'lena', 'omar', 'mei', 'ava');
  const there: { client: Client; room: Page }[] = [];
  for (const [at, [account, name]] of PEOPLE.entries()) {
    const client = await clients.start(`client-${at}`, { ORVANE_BROWSER: program });
    await enter(client, account);
    await isIn(client, name);
    const room = await open(client, account);
    await room.setViewport(WINDOW);
    there.push({ client, room });
  }
  const host = there[0]!;
  await host.room.waitForFunction((people) => document.querySelectorAll('video').length === people, {}, PEOPLE.length);
  const time = await processorTime(host.room.browser());
  await host.client.stop();
  return time;
}

async function timeOfBarePage(address: string, program: string): Promise<number> {
  const browsers: Browser[] = [];
  const open = async () => {
    const args = ['--no-sandbox', '--mute-audio', '--use-fake-ui-for-media-stream', '--allow-loopback-in-peer-connection'];
    const browser = await launch({ executablePath: program, args, defaultViewport: WINDOW });
    browsers.push(browser);
    const [page] = await browser.pages();
    await page!.goto(address);
    return page!;
  };
  try {
    const [one, others] = [await open(), await open()];
    for (const isLarge of [true, false, false]) await connect(one, others, isLarge);
    return await processorTime(browsers[0]!);
  } finally {
    for (const browser of browsers) await browser.close();
  }
}

/** Milliseconds of processors that all of the browser takes in a second. */
async function processorTime(browser: Browser): Promise<number> {
  const session = await browser.target().createCDPSession();
  const taken = async () => {
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
  };
  await delay(SETTLING);
  const before = await taken();
  await delay(MEASURED);
  return (1_000_000 * ((await taken()) - before)) / MEASURED;
}

/** The host sends the large picture to everybody and gets one large and otherwise small ones. */
async function connect(host: Page, guests: Page, isLarge: boolean): Promise<void> {
  const offer = await host.evaluate(call, isLarge, true, null);
  const answer = await guests.evaluate(call, isLarge, false, offer);
  await host.evaluate((sdp) => (window as unknown as { last: RTCPeerConnection }).last.setRemoteDescription({ type: 'answer', sdp }), answer);
}

/** In the page: answers the description for the other one. */
async function call(isLarge: boolean, isHost: boolean, offer: string | null): Promise<string> {
  const shared = window as unknown as { last: RTCPeerConnection; stream?: MediaStream };
  const show = (stream: MediaStream, isMain: boolean) => {
    const video = Object.assign(document.createElement('video'), { autoplay: true, muted: true, srcObject: stream });
    video.style.cssText = isMain ? 'width: 856px; height: 468px; object-fit: cover' : 'width: 196px; height: 110px';
    document.body.append(video);
  };
  if (!shared.stream) {
    shared.stream = await navigator.mediaDevices.getUserMedia({ video: { width: 640, height: 360, frameRate: 15 }, audio: true });
    if (isHost) show(shared.stream, false);
  }
  const connection = new RTCPeerConnection();
  shared.last = connection;
  connection.ontrack = ({ track }) => {
    if (track.kind === 'audio') Object.assign(new Audio(), { autoplay: true, srcObject: new MediaStream([track]) });
    else if (isHost) show(new MediaStream([track]), isLarge);
  };
  if (offer) await connection.setRemoteDescription({ type: 'offer', sdp: offer });
  for (const track of shared.stream.getTracks()) connection.addTrack(track, shared.stream);
  await connection.setLocalDescription();
  const sender = connection.getSenders().find(({ track }) => track?.kind === 'video')!;
  const parameters = sender.getParameters();
  const isSmall = !isHost && !isLarge;
  Object.assign(parameters.encodings[0]!, { scaleResolutionDownBy: isSmall ? 2 : 1, maxBitrate: isSmall ? 150_000 : 500_000 });
  await sender.setParameters(parameters);
  while (connection.iceGatheringState !== 'complete') await new Promise((resolve) => setTimeout(resolve, 20));
  return connection.localDescription!.sdp;
}
