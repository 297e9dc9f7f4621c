import { once } from 'node:events';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { PACKET, PACKET_HEAD, STREAM_OVER, type PacketKind } from '@/platform/media/common/streamPackets';
import { LivePerson } from '../../../test/support/livePerson';
import { classroomPerson } from '../../classroom/testing';
import { startService, type Service } from '../../index';
import { testClient } from '../../testing';

const CAMERA = 1001;

let service: Service;
let tutor: LivePerson;
let student: LivePerson;
let pushUrl: string;
let classId: string;

beforeEach(async () => {
  service = await startService({ port: 0 });
  const { signIn } = testClient(service.address);
  const people = [await signIn('lena'), await signIn('omar')] as const;
  const { classroom } = service.control;
  classroom.setTutor('lena');
  const course = classroom.addCourse('lena', ['omar']);
  classId = course.classId!;
  const { roomId } = classroom.addLesson(course.id, { startTime: Date.now() });
  [tutor, student] = [new LivePerson(service.address, people[0], roomId), new LivePerson(service.address, people[1], roomId)];
  const { result } = await tutor.teach();
  pushUrl = result!.cdnLive.cdnLiveInfos.find(({ streamId }) => streamId === CAMERA)!.cdnLivePush!.pushUrl;
  await student.attend();
});
afterEach(async () => {
  for (const person of [tutor, student]) person.close();
  await service.close();
});

async function playUrl(): Promise<string | undefined> {
  const { result } = await student.ask((cast, done) => cast.queryCDNLive(done));
  const infos = (result as { cdnLive: { cdnLiveInfos: { cdnLivePlay?: { playUrls: { url: string }[] } }[] } }).cdnLive.cdnLiveInfos;
  expect(infos.filter((info) => 'cdnLivePush' in info)).toEqual([]);
  return infos[0]?.cdnLivePlay?.playUrls[0]?.url;
}

/** What a camera's page sends, and how to send more. */
async function push(url = pushUrl) {
  const socket = new WebSocket(url);
  const send = (kind: PacketKind, time: number, content: string) => {
    const packet = Buffer.alloc(PACKET_HEAD + content.length);
    packet.writeUInt8(kind, 0);
    packet.writeUInt32BE(time, 1);
    packet.write(content, PACKET_HEAD);
    socket.send(packet);
  };
  await once(socket, 'open');
  return { socket, send };
}

/** The pictures and sounds that arrive, each as its time and content; headers as their content alone. */
async function watch(url: string) {
  const tags: string[] = [];
  const response = await fetch(url);
  expect(response.status).toBe(200);
  const ended = (async () => {
    let rest = Buffer.alloc(0);
    let isBeginning = true;
    for await (const part of response.body!) {
      rest = Buffer.concat([rest, part as Uint8Array]);
      if (isBeginning) rest = rest.subarray(13);
      isBeginning = false;
      while (rest.length >= 15 && rest.length >= 15 + rest.readUIntBE(1, 3)) {
        const size = rest.readUIntBE(1, 3);
        const data = rest.subarray(11 + 5, 11 + size);
        const isHeader = rest[0] === 9 ? rest[12] === 0 : rest[11] === 0x90;
        tags.push(isHeader ? data.toString() : `${rest.readUIntBE(4, 3)} ${data.toString()}`);
        rest = rest.subarray(15 + size);
      }
    }
  })();
  return { tags, ended };
}

const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 10_000, interval: 5 });

test('newcomers begin with a whole picture, and a sender that comes back goes on where it was', async () => {
  expect(await playUrl()).toBeUndefined();
  const first = await push();
  first.send(PACKET.PICTURE, 900, 'lost');
  first.send(PACKET.PICTURE_HEADER, 1000, 'size');
  first.send(PACKET.SOUND_HEADER, 1000, 'opus');
  first.send(PACKET.WHOLE_PICTURE, 1000, 'whole');
  first.send(PACKET.SOUND, 1010, 'la');
  first.send(PACKET.PICTURE, 1040, 'part');
  await soon(async () => expect(await playUrl()).toBeDefined());
  const url = (await playUrl())!;
  const early = await watch(url);
  await soon(() => expect(early.tags).toEqual(['size', 'opus', '0 whole', '10 la', '40 part']));
  first.send(PACKET.WHOLE_PICTURE, 3000, 'next');
  await soon(() => expect(early.tags.at(-1)).toBe('2000 next'));
  const late = await watch(url);
  await soon(() => expect(late.tags).toEqual(['size', 'opus', '2000 next']));

  first.socket.terminate();
  const second = await push();
  second.send(PACKET.PICTURE_HEADER, 0, 'large');
  second.send(PACKET.WHOLE_PICTURE, 7, 'again');
  await soon(() => expect(early.tags.slice(-2)).toEqual(['large', '2040 again']));
  second.socket.close(STREAM_OVER);
  await Promise.all([early.ended, late.ended]);
  expect(await playUrl()).toBeUndefined();
  expect((await fetch(url)).status).toBe(404);
});

test('nobody sends or watches by an address that is made up or belongs to another', async () => {
  const { send } = await push();
  send(PACKET.PICTURE_HEADER, 0, 'size');
  send(PACKET.WHOLE_PICTURE, 0, 'whole');
  await soon(async () => expect(await playUrl()).toBeDefined());
  const url = (await playUrl())!;
  expect((await fetch(url.replace(`stream=${CAMERA}`, 'stream=1000'))).status).toBe(404);

  const stranger = await push(url.replace('http', 'ws').replace('/play', '/push'));
  await once(stranger.socket, 'close');
  const other = await push(pushUrl.replace(/uid=\d+/, 'uid=2'));
  await once(other.socket, 'close');
  const { tags } = await watch(url);
  await soon(() => expect(tags).toEqual(['size', '0 whole']));
});

test('whoever is removed from the class sees no more of its lesson, also where the client has left the room before', async () => {
  const { send } = await push();
  send(PACKET.PICTURE_HEADER, 0, 'size');
  send(PACKET.WHOLE_PICTURE, 0, 'whole');
  await soon(async () => expect(await playUrl()).toBeDefined());
  const watchOn = async () => {
    const url = (await playUrl())!;
    const { tags, ended } = await watch(url);
    await soon(() => expect(tags).toContain('0 whole'));
    return async () => {
      await expect(ended).rejects.toThrow();
      expect((await fetch(url)).status).toBe(404);
    };
  };
  const isCut = await watchOn();
  await student.ask((cast, done) => cast.leaveLiveRoom(done));
  await isCut();
  await student.attend();
  const isCutAgain = await watchOn();
  const { change } = await classroomPerson(service.address, 'lena');
  await change('DELETE', `/edu/edge/ecocs/v1/class/${classId}/member`, { memberIdList: [student.userId] });
  await isCutAgain();
});

test('a sender that is far ahead of the clock is cut off, and goes on where it was', async () => {
  const first = await push();
  first.send(PACKET.PICTURE_HEADER, 0, 'size');
  first.send(PACKET.WHOLE_PICTURE, 0, 'whole');
  first.send(PACKET.PICTURE, 50_000, 'early');
  await soon(async () => expect(await playUrl()).toBeDefined());
  const { tags } = await watch((await playUrl())!);
  first.send(PACKET.PICTURE, 3_600_000, 'never');
  await once(first.socket, 'close');
  const second = await push();
  second.send(PACKET.WHOLE_PICTURE, 3_600_500, 'again');
  await soon(() => expect(tags).toEqual(['size', '0 whole', '50000 early', '50040 again']));
});
