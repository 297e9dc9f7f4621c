import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import { connect } from 'puppeteer-core';
import { Agent } from 'undici';
import { WebSocketServer } from 'ws';
import { MAIN_WINDOW } from '@/framework/common/windows';
import { LIVE_STREAM, type CdnLiveInfo, type LiveJoinResult } from '@/platform/media/common/lives';
import { CAPTURED, LIST_SURFACES } from '@/platform/media/common/screens';
import { PACKET, PACKET_HEAD } from '@/platform/media/common/streamPackets';
import { serveSockets } from '@/platform/socket/main';
import { startService } from '../test/support/built';
import { FLV_HEAD, picture, pictureHeader } from '../service/live/streams/flv';
import { testClient } from '../service/testing';
import { debuggerOf } from '../test/support/debuggerOf';
import { LivePerson } from '../test/support/livePerson';
import { PLAY_ADDRESS, type LiveMeasure } from './messages';
import { Pages } from './pages';
import { compare, type Print } from './report';
import { longestTask } from './tasks';

type CdnLive = Pick<LiveJoinResult, 'cdnLive'>;

/** A live lesson's camera, from the tutor's page to a student's, and what it costs the tutor's page. */
export async function run(print: Print): Promise<void> {
  const service = await startService({ port: 0 });
  const client = testClient(service.address);
  const [lena, omar] = [await client.signIn('lena'), await client.signIn('omar')];
  const { classroom } = service.control;
  classroom.setTutor('lena');
  const { roomId } = classroom.addLesson(classroom.addCourse('lena', ['omar']).id, { startTime: Date.now() });
  const [tutor, student] = [lena, omar].map((person) => new LivePerson(service.address, person, roomId)) as [LivePerson, LivePerson];
  const { result } = await tutor.teach();
  await student.attend();
  const cameraOf = (infos: CdnLiveInfo[]) => infos.find(({ streamId }) => streamId === LIVE_STREAM.CAMERA);

  const relay = await openRelay();
  const measure: LiveMeasure = {
    push: cameraOf(result!.cdnLive.cdnLiveInfos)!.cdnLivePush!.pushUrl,
    relay: relay.address,
    server: client.addresses.liveUrl,
    accessToken: lena.accessToken,
    roomId,
  };
  const pages = await Pages.start({
    debuggingPort: 0,
    sources: [service.address, relay.address.replace('ws', 'http')].flatMap((address) => [address, address.replace('http', 'ws')]),
    switches: [['use-fake-device-for-media-stream'], ['use-fake-ui-for-media-stream'], ['autoplay-policy', 'no-user-gesture-required']],
    serve(messages) {
      serveSockets(messages, async () => new Agent(), { from: MAIN_WINDOW });
      const display = { id: 0, name: '', imageUrl: '', x: 0, y: 0, width: 1920, height: 1080, dpi: 100 };
      messages.answer(LIST_SURFACES, async (_page, kind) => (kind === 'screen' ? [display] : []), { from: MAIN_WINDOW });
      messages.on(CAPTURED, () => undefined, { from: MAIN_WINDOW });
      messages.answer(PLAY_ADDRESS, async () => {
        for (;;) {
          const { result: live } = await student.ask<CdnLive>((cast, done) => cast.queryCDNLive(done as never));
          const play = cameraOf(live!.cdnLive.cdnLiveInfos)?.cdnLivePlay;
          if (play) return play.playUrls[0]!.url;
          await delay(50);
        }
      });
    },
  });
  const times = await pages.run('live', { measure });
  print(
    compare({
      measure: "from the tutor's camera to a student's picture",
      value: times.lesson!,
      baseline: times.bare!,
      unit: 'ms',
      against: 'the same stream between two bare pages',
      aim: { more: 300 },
    }),
  );

  tutor.close();
  const browser = await connect({ browserURL: await debuggerOf(pages.profile), defaultViewport: null });
  const page = (await browser.pages()).find((each) => each.url().includes('/page/'))!;
  const longest = await longestTask(page, () => pages.run('tutor'));
  print(`longest task of the tutor's page in ten seconds on air with camera and screen: ${longest.toFixed(1)} ms (aim: at most 50 ms)`);
  await browser.disconnect();

  student.close();
  await pages.close();
  relay.close();
  await service.close();
}

/** Passes a stream on to one viewer, as it comes. */
async function openRelay() {
  let viewer: ServerResponse | undefined;
  let header: Buffer | undefined;
  const server = createServer((_request, response) => {
    response.writeHead(200, { 'access-control-allow-origin': '*' });
    response.write(FLV_HEAD);
    if (header) response.write(header);
    viewer = response;
  });
  new WebSocketServer({ server }).on('connection', (socket) =>
    socket.on('message', (packet: Buffer) => {
      const [kind, time, data] = [packet.readUInt8(0), packet.readUInt32BE(1), packet.subarray(PACKET_HEAD)];
      if (kind === PACKET.PICTURE_HEADER) {
        header = pictureHeader(time, data);
        viewer?.write(header);
      } else viewer?.write(picture(time, data, kind === PACKET.WHOLE_PICTURE));
    }),
  );
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}
