import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { launch, type Browser, type Page } from 'puppeteer-core';
import { startService } from '../test/support/built';
import { Client } from '../test/support/client';
import { newMeeting, ROOM } from '../test/support/meetingRoom';
import { enter, isIn } from '../test/support/signIn';
import { testBrowser } from '../test/support/testDevices';
import { compare, type Print } from './report';

/** The host, who is measured, and three guests. */
const PEOPLE = [
  ['lena', 'Lena Brook'],
  ['omar', 'Omar Fields'],
  ['mei', 'Mei Rivers'],
  ['omar', 'Omar Fields'],
] as const;
const SETTLING = 10_000;
const MEASURED = 15_000;
const WINDOW = { width: 1200, height: 675 };

/** A meeting window with four people, against a bare page with the same streams, each with all of its browser. */
export async function run(print: Print): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'orvane-bench-'));
  const program = testBrowser(folder, { colour: [200, 60, 60], tone: 500 });
  const service = await startService({ port: 0 });
  const clients: Client[] = [];
  const browsers: Browser[] = [];
  try {
    const open = await newMeeting(service.address, 'lena', 'omar', 'mei');
    for (const [at, [account, name]] of PEOPLE.entries()) {
      const userData = join(folder, `client-${at}`);
      const client = await Client.start({ service: service.address, userData, env: { ORVANE_BROWSER: program } });
      clients.push(client);
      await enter(client, account);
      await isIn(client, name);
      await (await open(client, account)).setViewport(WINDOW);
    }
    const host = (await clients[0]!.browser.pages()).find((page) => page.url().includes(ROOM))!;
    await host.waitForFunction((people) => document.querySelectorAll('video').length === people, {}, PEOPLE.length);
    const value = await processorTime(clients[0]!.browser);
    for (const client of clients.splice(0)) await client.stop();

    const bare = async () => {
      const args = ['--no-sandbox', '--mute-audio', '--use-fake-ui-for-media-stream', '--allow-loopback-in-peer-connection'];
      const browser = await launch({ executablePath: program, args, defaultViewport: WINDOW });
      browsers.push(browser);
      const [page] = await browser.pages();
      await page!.goto(service.address);
      return page!;
    };
    const [one, others] = [await bare(), await bare()];
    for (const isLarge of [true, false, false]) await connect(one, others, isLarge);
    const baseline = await processorTime(browsers[0]!);
    const against = 'a bare page with the same streams';
    print(compare({ measure: 'a second of a meeting window with four people', value, baseline, unit: 'ms', against, aim: { times: 1.5 } }));
  } finally {
    for (const client of clients) await client.stop();
    for (const browser of browsers) await browser.close();
    await service.close();
    await rm(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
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
