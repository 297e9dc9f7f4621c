import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { Agent } from 'undici';
import { WebSocketServer } from 'ws';
import { MAIN_WINDOW } from '@/framework/common/windows';
import type { ConferenceInfo } from '@/platform/media/common/meetings';
import { serveSockets } from '@/platform/socket/main';
import { startService } from '../test/support/built';
import { testClient } from '../service/testing';
import type { MeetingMeasure } from './messages';
import { Pages } from './pages';
import { compare, type Print } from './report';

/** From joining to the other person's first picture, against two bare connections that find each other over a WebSocket. */
export async function run(print: Print): Promise<void> {
  const service = await startService({ port: 0 });
  const relay = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  relay.on('connection', (socket) => socket.on('message', (data) => socket.send(data, { binary: false })));
  await once(relay, 'listening');
  const relayAddress = `ws://127.0.0.1:${(relay.address() as AddressInfo).port}`;

  const client = testClient(service.address);
  const people = [await client.signIn('lena'), await client.signIn('omar')];
  const measure: MeetingMeasure = {
    server: client.addresses.conferenceUrl,
    relay: relayAddress,
    people,
    meeting: await createMeeting(client.addresses.conferenceUrl, people.map(({ userId }) => userId), people[0]!.accessToken),
  };
  const pages = await Pages.start({
    sources: [relayAddress],
    switches: [['use-fake-device-for-media-stream'], ['allow-loopback-in-peer-connection']],
    serve: (messages) => serveSockets(messages, async () => new Agent(), { from: MAIN_WINDOW }),
  });
  const times = await pages.run('meeting', { measure });
  await pages.close();
  relay.close();
  await service.close();

  print(
    compare({
      measure: "from joining to the other person's first picture",
      value: times.meeting!,
      baseline: times.bare!,
      unit: 'ms',
      against: 'two bare connections',
      aim: { times: 1.5 },
    }),
  );
}

async function createMeeting(server: string, userIds: string[], accessToken: string): Promise<MeetingMeasure['meeting']> {
  const response = await fetch(`${server}/createConference`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${accessToken}` },
    body: JSON.stringify({
      startTime: Date.now(),
      duration: 60,
      participants: userIds.map((userId) => ({ userId })),
      conferenceSettings: { topic: 'Bench', timeZone: 'GMT+00:00', joinType: '2', type: 'instant' },
    }),
  });
  const { result } = (await response.json()) as { result: { conferenceInfo: ConferenceInfo } };
  const { conferenceId, conferenceSettings } = result.conferenceInfo;
  const { participantCode: code, chairmanCode: hostCode = '' } = conferenceSettings;
  return { conferenceId, code, hostCode };
}
