import { expect, test, vi } from 'vitest';
import type { SectionInfo, SectionStatistics } from '@/classroom/common/records';
import { LIVE_PLACE_KEPT, type LiveJoinRequest, type LiveRequests } from '@/platform/media/common/liveLine';
import { LIVE_ROLE } from '@/platform/media/common/lives';
import { LINE_PATH } from '@/platform/media/common/roomLine';
import { Connection } from '@/platform/socket/renderer/connection';
import { withFakeTime } from '../../test/support/fakeTime';
import { soon, states, TestLesson } from '../../test/support/liveLesson';
import type { LivePerson } from '../../test/support/livePerson';
import { snsClient } from '../../test/support/snsClient';
import { TestPage } from '../../test/support/testPage';
import { classroomPerson } from '../classroom/testing';
import { testClient } from '../testing';

const HOUR = 3_600_000;
const CLASS = '/edu/edge/ecocs/v1/class';

const world = new TestLesson();

/** 1 not begun, 2 going on, 3 over. */
async function statusOnDesk(): Promise<number> {
  const { get } = await classroomPerson(world.service.address, 'omar');
  return (await get<{ data: SectionInfo }>(`/edu/edge/ecocs/v1/section/${world.lesson.id}`)).data.status;
}

/** For clients that say what they like. */
async function openLine(name: string) {
  const { addresses, signIn } = testClient(world.service.address);
  const { accessToken } = await signIn(name);
  const page = new TestPage();
  const address = addresses.liveUrl.replace('http', 'ws') + LINE_PATH;
  const line = await Connection.open<LiveRequests>(page.line, { purpose: 'lesson', address });
  const device = { deviceId: 'pc', deviceType: 'Windows', terminalType: '1', version: '1.0.9.300', mic: 0, camera: 0 } as const;
  const person = { accessToken, liveRoomId: world.lesson.roomId, businessRole: LIVE_ROLE.CDN_AUDIENCE, ...device };
  return { page, line, join: (request: Partial<LiveJoinRequest> = {}) => line.request('join', { ...person, ...request }) };
}

test.each([
  { who: 'lena', as: 'tutor', code: 0 },
  { who: 'omar', as: 'student', code: 0 },
  { who: 'omar', as: 'tutor', code: 2002 },
  { who: 'mei', as: 'tutor', code: 2002 },
  { who: 'mei', as: 'student', code: 2002 },
  { who: 'omar', as: 'student', appVer: '0.9', code: 5000 },
] as const)('$who as $as, version $appVer: $code', async ({ who, as, code, ...options }) => {
  const person = world.open(who, options);
  const answer = await (as === 'tutor' ? person.teach() : person.attend());
  expect(answer.code).toBe(code);
  if (code) expect(answer.result).toBeUndefined();
});

test('a student who is early hears the lesson begin, pause and end, and who comes later finds it as it is', async () => {
  const omar = world.open('omar');
  const early = await omar.attend();
  expect(early.result).toMatchObject({ businessStates: {}, cdnLive: { cdnLiveInfos: [] } });
  expect(early.result!.live).toBeUndefined();

  const lena = world.open('lena');
  const { result } = await lena.teach();
  const { live, rtc } = result!;
  expect(live).toMatchObject({ state: 1 });
  await soon(() => expect(omar.heard('onJoinLiveNotify')).toEqual([{ businessRole: 2, liveId: live!.liveId, liveRoomId: world.lesson.roomId }]));
  expect(omar.heard('onJoinLiveRoomNotify')).toMatchObject([{ participantId: lena.userId, mediaUid: rtc!.mediaUid }]);
  await lena.ask((cast, done) => cast.businessStatesChanged(states, done));
  await lena.ask((cast, done) => cast.businessStatesChanged({ room_start_time: null, muteAllStatus: 0 }, done));

  expect(await statusOnDesk()).toBe(2);

  // The answer comes first, also where the one who asks is told.
  const told = lena.events.length;
  let toldBefore = 0;
  await lena.ask((cast, done) => cast.pauseLiveCast((answer) => ((toldBefore = lena.events.length), done(answer))));
  expect(toldBefore).toBe(told);
  await soon(() => expect(lena.events.at(-1)).toEqual(['onPauseLiveNotify', { pause: 0, state: 3 }]));
  await lena.ask((cast, done) => cast.enableLocalVideoStream(1, done));
  await lena.ask((cast, done) => cast.startCdnLiveCast({ streamIds: [1001] }, done));
  const [participant] = (await omar.ask<{ participants: unknown[] }>((cast, done) =>
    cast.getLiveUserList({ pageSize: 100, liveId: live!.liveId }, done as never),
  )).result!.participants;
  expect(participant).toMatchObject({ participantId: lena.userId, cameraState: 1, micState: 0 });

  const late = world.open('omar', { clientId: 'pc' });
  expect((await late.attend()).result).toMatchObject({
    live: { liveId: live!.liveId, state: 3 },
    businessStates: { ...states, muteAllStatus: 0 },
  });
  await lena.ask((cast, done) => cast.stopLiveCast(true, done));
  await soon(() => expect(late.events).toEqual([['onEndLiveNotify', {}]]));
  expect(lena.heard('onEndLiveNotify')).toEqual([]);
  expect(await statusOnDesk()).toBe(3);
  expect(await world.open('omar', { clientId: 'other' }).attend()).toMatchObject({ code: 2002 });
});

test('a student changes nothing for the others', async () => {
  const [lena, omar] = await world.begin();
  const told = lena.events.length;
  const attempts: Parameters<LivePerson['ask']>[0][] = [
    (cast, done) => cast.pauseLiveCast(done),
    (cast, done) => cast.stopLiveCast(true, done),
    (cast, done) => cast.businessStatesChanged({ muteAllStatus: 0 }, done),
    (cast, done) => cast.stopCdnLiveCast({ streamIds: [1001] }, done),
  ];
  for (const attempt of attempts) expect(await omar.ask(attempt)).toMatchObject({ code: 403 });
  const { result } = await omar.ask((cast, done) => cast.queryLive({ liveId: '' }, done));
  expect(result).toEqual({ businessStates: states });
  expect(lena.events.slice(told)).toEqual([]);
});

test('who has left changes nothing any more, whatever their client goes on sending', async () => {
  const lena = world.open('lena');
  await lena.teach();
  const { page, line, join } = await openLine('omar');
  await join();
  const write = (id: string) => line.request('sendImMsg', { id, targetId: world.lesson.roomId, content: JSON.stringify({ content: id }) });
  expect([await write('a'), await line.request('leaveLiveRoom', {}), await write('b')]).toMatchObject([{ code: 0 }, { code: 0 }, { code: 2002 }]);
  expect(lena.heard('onImTextMessage')).toHaveLength(1);
  page.close();
});

test('nobody comes back as a student to the place from which they have taught', async () => {
  const { mediaUid } = (await world.open('lena').teach()).result!.rtc!;
  const { page, join } = await openLine('lena');
  expect(await join({ mediaUid })).toMatchObject({ code: 2002 });
  expect(await join({ mediaUid, businessRole: LIVE_ROLE.ANCHOR })).toMatchObject({ code: 0 });
  page.close();
});

test('the same person comes in from one device at a time', async () => {
  const [lena, omar] = await world.begin();
  const desk = world.open('lena', { clientId: 'desk' });
  const refused = await desk.teach();
  expect(refused.code).toBe(2066);
  expect(JSON.parse(refused.msg!)).toEqual({ deviceType: 'Windows', terminalType: '1' });
  expect(await desk.teach({ forceJoin: true })).toMatchObject({ code: 0 });
  const fromUserDevice = { participantId: lena.userId, deviceType: 'Windows' };
  await soon(() => expect(lena.events.at(-1)).toEqual(['onKickOffNotify', { kickOffCode: 5, fromUserDevice }]));
  await soon(() => expect(omar.heard('onJoinLiveNotify')).toHaveLength(1));
  expect(omar.heard('onExitLiveNotify')).toMatchObject([{ state: 5, businessRole: 2 }]);
  expect(await lena.ask((cast, done) => cast.pauseLiveCast(done))).toMatchObject({ code: 100_001 });
});

test('of a class with two tutors one teaches at a time, until their line is lost', async () => {
  const { classroom } = world.service.control;
  const lena = world.open('lena');
  const omar = world.open('omar');
  classroom.setTutor('omar');
  const { change } = await classroomPerson(world.service.address, 'lena');
  await change('PUT', `/edu/edge/ecocs/v1/class/${world.classId}/teacher`, { userIdList: [omar.userId] });
  await lena.teach();
  expect(await omar.teach()).toMatchObject({ code: 2002 });
  await withFakeTime(async (pass) => {
    const watching = world.open('omar');
    await watching.attend();
    lena.page.isCut = true;
    lena.page.cut();
    await pass(() => watching.heard('onExitLiveNotify').length === 1);
    expect(await watching.teach()).toMatchObject({ code: 0 });
  });
});

test('whoever is no tutor of the class any more is out of the lesson, which goes on with the next one', async () => {
  const [lena, omar] = [world.open('lena'), world.open('omar')];
  world.service.control.classroom.setTutor('omar');
  const { change } = await classroomPerson(world.service.address, 'lena');
  const setTutors = (userIdList: string[]) => change('PUT', `${CLASS}/${world.classId}/teacher`, { userIdList });
  await setTutors([omar.userId]);
  const { live } = (await omar.teach()).result!;
  await setTutors([]);
  await soon(() => expect(omar.heard('onEndLiveNotify')).toEqual([{ endMessage: 'permissionRevoke' }]));
  expect((await world.open('omar').teach()).code).toBe(2002);
  expect((await lena.teach()).result!.live).toEqual(live);
  expect(await world.open('omar').attend()).toMatchObject({ code: 0 });
});

test('a short break is noticed by nobody; after a longer one the tutor comes back', async () => {
  const [lena, omar] = await world.begin();
  await withFakeTime(async (pass) => {
    const told = omar.events.length;
    lena.page.cut();
    const turned = lena.ask((cast, done) => cast.enableLocalAudioStream(1, done));
    await pass(() => omar.events.length > told);
    expect(await turned).toMatchObject({ code: 0 });
    expect(omar.events.slice(told)).toMatchObject([['onReportParticipantStatusNotify', { participant: { micState: 1 } }]]);
    expect(lena.heard('onWebsocketReconnecting')).toEqual([]);

    lena.page.isCut = true;
    lena.page.cut();
    await pass(() => omar.heard('onExitLiveRoomNotify').length > 0);
    expect(omar.heard('onExitLiveNotify')).toMatchObject([{ participant: { participantId: lena.userId } }]);
    // What is said meanwhile reaches her afterwards.
    const turnedOn = omar.ask((cast, done) => cast.enableLocalVideoStream(1, done));
    await pass(() => lena.heard('onWebsocketReconnecting').length === 11);
    await turnedOn;
    lena.page.isCut = false;
    await pass(() => lena.heard('onReportParticipantStatusNotify').length > 1);
    expect(lena.events.slice(-2).map(([name]) => name)).toEqual(['onWebsocketReconnected', 'onReportParticipantStatusNotify']);
    await pass(() => omar.heard('onJoinLiveNotify').length === 1);
  });
});

test('a student hopes for as long as the place is kept', async () => {
  const [, omar] = await world.begin();
  const told = () => omar.heard('onWebsocketReconnecting');
  await withFakeTime(async (pass) => {
    const start = Date.now();
    omar.page.isCut = true;
    omar.page.cut();
    await pass(() => told().length > 0 && told().at(-1) !== 0);
    expect(Date.now() - start).toBeGreaterThanOrEqual(LIVE_PLACE_KEPT);
    expect(new Set(told())).toEqual(new Set([0, 1]));
  });
});

test('a clock that is set back while the line is lost keeps nobody away', async () => {
  const [lena] = await world.begin();
  await withFakeTime(async (pass) => {
    lena.page.isCut = true;
    lena.page.cut();
    await pass(() => lena.heard('onWebsocketReconnecting').length === 1);
    vi.setSystemTime(Date.now() - HOUR);
    await pass(() => lena.heard('onWebsocketReconnecting').length === 2);
    lena.page.isCut = false;
    const ends = ['onWebsocketReconnected', 'onWebsocketReconnectFailed'];
    await pass(() => lena.events.some(([name]) => ends.includes(name)));
    expect(lena.heard('onWebsocketReconnected')).toHaveLength(1);
  });
});

test('a lesson goes on after a restart of the service, and ends with its time when its tutor has gone', async () => {
  const [lena, omar] = await world.begin();
  const { port } = new URL(world.service.address);
  await world.service.close();
  await world.start(Number(port));
  await soon(() => expect(omar.heard('onWebsocketReconnected')).toHaveLength(1));
  await soon(() => expect(lena.heard('onWebsocketReconnected')).toHaveLength(1));
  expect(omar.heard('onWebsocketReconnecting')).toEqual([]);
  expect((await omar.ask((cast, done) => cast.queryLive({ liveId: '' }, done))).result).toEqual({ businessStates: states });

  lena.close();
  await soon(() => expect(omar.heard('onExitLiveNotify')).toHaveLength(1));
  await withFakeTime(async (pass) => {
    await pass(() => omar.heard('onEndLiveNotify').length > 0);
    expect(Date.now()).toBeGreaterThanOrEqual(world.lesson.endTime);
  });
});

test('the service refuses the end, and ends a lesson for a reason, which its tutor hears too', async () => {
  const [lena, omar] = await world.begin();
  world.service.control.live.refuse('stopLiveCast', 500);
  expect(await lena.ask((cast, done) => cast.stopLiveCast(true, done))).toMatchObject({ code: 500 });
  await lena.ask((cast, done) => cast.enableLocalVideoStream(1, done));
  world.service.control.live.endLesson(world.lesson.id, 'userComplain');
  for (const person of [lena, omar])
    await soon(() => expect(person.heard('onEndLiveNotify')).toEqual([{ endMessage: 'userComplain' }]));
  expect(lena.camera.isOn).toBe(false);
  const { get } = await classroomPerson(world.service.address, 'lena');
  const record = await get<SectionStatistics>(`/edu/edge/ecocs/v1/section/${world.lesson.id}/record`);
  expect(Date.parse(record.endTime)).toBeLessThan(world.lesson.endTime);
});

test('whoever leaves the class is out of its lesson, which ends with the class', async () => {
  const [lena, omar] = await world.begin();
  const { get, change } = await classroomPerson(world.service.address, 'lena');
  await change('DELETE', `${CLASS}/${world.classId}/member`, { memberIdList: [omar.userId] });
  await soon(() => expect(omar.heard('onEndLiveNotify')).toEqual([{ endMessage: 'classRemoved' }]));
  await soon(() => expect(lena.heard('onExitLiveRoomNotify')).toHaveLength(1));
  expect(lena.heard('onEndLiveNotify')).toEqual([]);
  expect((await omar.attend()).code).toBe(2002);

  const sns = await snsClient(world.service.address, await testClient(world.service.address).signIn('lena'));
  const { classItems } = await get<{ classItems: { classId: string; groupId: string }[] }>(CLASS);
  await sns.post('IGroup/DismissGroup', { grpID: classItems.find(({ classId }) => classId === world.classId)!.groupId });
  await soon(() => expect(lena.heard('onEndLiveNotify')).toEqual([{ endMessage: 'classDisbanded' }]));
});
