/*
 * Plays meetings through with several people at once and checks the answer codes they get, the
 * events they are told and the lists they see. People come from one shared `world`, which can also
 * stop and restart the service. What one person does reaches the others later, so expectations
 * about others are wrapped in `soon`, while a person's own answer is awaited directly. Some tests
 * move only `Date`, so that sockets and timers go on; those about waiting times run inside
 * `withFakeTime`.
 */
import { once } from 'node:events';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { withFakeTime } from '../../test/support/fakeTime';
import { MeetingPeople, soon } from '../../test/support/meetingPeople';
import type { MeetingPerson } from '../../test/support/meetingPerson';
import { PLACE_KEPT } from '@/platform/media/common/meetingLine';
import { LINE_PATH } from '@/platform/media/common/roomLine';
import { CLIENT_CLOSE } from '@/platform/socket/common/line';
import { testClient } from '../testing';

const world = new MeetingPeople();
const { open } = world;
// Runs after failed tests too; a moved date would otherwise stay for the next test.
afterEach(() => vi.useRealTimers());

/** The first one is the host. */
async function meetOfThree() {
  const [lena, omar, mei] = [open('lena'), open('omar'), open('mei')];
  const meeting = await lena.create({ invited: [omar.userId, mei.userId] });
  const { participantCode: code } = meeting.conferenceSettings;
  // The host goes first. Until the meeting runs, `mayJoin` turns away even invited people with the
  // right code; once it does, the two guests come straight in and skip the waiting room.
  await lena.join(meeting);
  await omar.join(meeting, { code });
  await mei.join(meeting, { code });
  return { lena, omar, mei, meeting, code };
}

describe('who gets in', () => {
  const [NO_CODE, WRONG, PIN, HOST] = ['', '000000', 'participantCode', 'chairmanCode'] as const;

  // `read` is the answer to a query without a code, `joins` the answer to joining with one. For
  // example, an uninvited person with the host's code can't read of a private meeting (2001),
  // since `mayRead` doesn't look at that code, but may join it (0), since `mayJoin` lets a host
  // through before it compares the participant code.
  test.each([
    { joinType: 'private', who: 'omar', invited: true, code: PIN, read: 0, joins: 0 },
    { joinType: 'private', who: 'omar', invited: true, code: WRONG, read: 0, joins: 2006 },
    { joinType: 'private', who: 'omar', invited: false, code: PIN, read: 2001, joins: 2001 },
    { joinType: 'private', who: 'omar', invited: false, code: HOST, read: 2001, joins: 0 },
    { joinType: 'open', who: 'omar', invited: true, code: PIN, read: 0, joins: 0 },
    { joinType: 'open', who: 'omar', invited: false, code: NO_CODE, read: 2043, joins: 2006 },
    { joinType: 'open', who: 'omar', invited: false, code: WRONG, read: 2043, joins: 2006 },
    { joinType: 'open', who: 'omar', invited: false, code: PIN, read: 2043, joins: 2032 },
    { joinType: 'open', who: 'omar', invited: false, code: HOST, read: 2043, joins: 0 },
  ] as const)('$joinType, invited: $invited, code: $code', async ({ joinType, who, invited, code, read, joins }) => {
    const lena = open('lena');
    const guest = open(who);
    const meeting = await lena.create({
      joinType: joinType === 'open' ? '1' : '2',
      invited: invited ? [guest.userId] : [],
    });
    const codes = meeting.conferenceSettings as unknown as Record<string, string>;
    // `participantCode` and `chairmanCode` are names of settings and are replaced by this
    // meeting's codes. The empty text and `000000` name no setting, so they are typed as they
    // stand.
    const typed = codes[code] ?? code;
    const { conferenceId } = meeting;
    const request = { userId: guest.userId, conferenceId };

    expect(await guest.ask('queryConferenceInfo', request)).toMatchObject({ code: read });
    // 2043 asks for a code, so these rows ask again with one. The participant code alone opens the
    // meeting for reading; the host's code counts as wrong here and gives 2006 like any other
    // text.
    if (read === 2043) {
      const byCode = await guest.ask('queryConferenceInfoByCode', { ...request, accessCode: typed });
      expect(byCode.code).toBe(code === PIN ? 0 : 2006);
      // The host's code must not be handed out with the details, since it lets its owner in past
      // the waiting room.
      expect(byCode.result?.conferenceInfo.conferenceSettings.chairmanCode).toBeUndefined();
    }
    await lena.join(meeting);
    expect(await guest.join(meeting, { code: typed })).toMatchObject({ code: joins });
  });

  test('whoever comes before the host waits, over a restart of the service too, and hears when joining helps', async () => {
    const [lena, omar, mei] = [open('lena'), open('omar'), open('mei')];
    const meeting = await lena.create({ type: 'schedule', joinType: '1', invited: [omar.userId], start: Date.now() + 60_000 });
    // The guests get a copy without the host's code, so that code can't be what lets them in.
    const { chairmanCode, ...settings } = meeting.conferenceSettings;
    const known = { ...meeting, conferenceSettings: settings };
    // The start is a minute away and nobody is inside. `mayJoin` checks that before it looks at
    // the invitation, so invited Omar and uninvited Mei get the same answer.
    expect(await omar.join(known)).toMatchObject({ code: 2060 });
    expect(await mei.join(known)).toMatchObject({ code: 2060 });
    const restart = await world.stopService();
    await restart();
    await lena.join(meeting);
    const host = { result: { conference: { chairmanId: lena.userId, chairmanDeviceId: 'pc' } } };
    // Both are told, although neither has got in yet: their failed tries to join are remembered
    // beyond the restart.
    await soon(() => expect([omar, mei].map(({ events }) => events.at(-1))).toEqual(Array(2).fill(['onChairmanJoin', host])));
    // The same requests as before now part ways: the invitation lets Omar in, while Mei is sent to
    // the waiting room.
    expect(await omar.join(known)).toMatchObject({ code: 0 });
    expect(await mei.join(known)).toMatchObject({ code: 2032 });

    // The meeting goes on without a host: guests wait for the next one.
    await soon(() => expect(lena.conference.getWaitingRoomUsers()).toHaveLength(1));
    // Omar is still inside, so the meeting runs on when its host leaves.
    await lena.leave();
    // Omar joins again from inside, this time with the host's code. That makes him host, so the
    // waiting list is now shown to him, and he can end the meeting for all, which reaches Mei in
    // the waiting room too.
    expect(await omar.join(known, { code: chairmanCode })).toMatchObject({ code: 0 });
    await soon(() => expect(omar.conference.getWaitingRoomUsers().map(({ userId }) => userId)).toEqual([mei.userId]));
    await omar.leave(true);
    await soon(() => expect(mei.events.at(-1)).toEqual(['onLeaveConf', 0]));
  });

  test('the host lets guests in or refuses them for good; who goes away is not listed', async () => {
    const [lena, omar, mei] = [open('lena'), open('omar'), open('mei')];
    const meeting = await lena.create({ joinType: '1' });
    const code = meeting.conferenceSettings.participantCode;
    await lena.join(meeting);
    // One after the other, so that the order of the waiting list below, Omar before Mei, is
    // settled.
    for (const guest of [omar, mei]) expect(await guest.join(meeting, { code })).toMatchObject({ code: 2032 });
    const waiting = () => lena.conference.getWaitingRoomUsers();
    await soon(() => expect(waiting().map(({ nickname }) => nickname)).toEqual(['Omar Fields', 'Mei Rivers']));
    expect(lena.names.filter((name) => name === 'onUserJoinWaitingRoom')).toHaveLength(2);

    // Turns the callback into a promise of the outcome's code. Decision `1` lets the person in,
    // `0` refuses.
    const decide = (person: MeetingPerson, userId: string, decision: '0' | '1') =>
      new Promise<unknown>((answer) => person.conference.agreeWaitingUsers([{ userId }], decision, ({ code: outcome }) => answer(outcome)));
    const lock = (on: boolean) => new Promise<unknown>((answer) => lena.conference.lockConference(on, answer));
    // A locked meeting takes in nobody new, not even by the host's word: both ways answer 2008.
    // Omar must stay undecided meanwhile, or the same decision couldn't succeed after the lock is
    // off.
    await lock(true);
    expect(await decide(lena, omar.userId, '1')).toBe(2008);
    expect(await lena.ask('inviteParticipants', [{ userId: mei.userId }])).toMatchObject({ code: 2008 });
    await lock(false);
    expect(await decide(lena, omar.userId, '1')).toBe(0);
    await soon(() => expect(omar.events.at(-1)).toEqual(['onAgreeJoinConf', { agree: true }]));
    expect(await omar.join(meeting, { code })).toMatchObject({ code: 0 });
    // Omar is inside by now but isn't the host, so his word on Mei is refused and she goes on
    // waiting for Lena's.
    expect(await decide(omar, mei.userId, '1')).toBe(403);
    await decide(lena, mei.userId, '0');
    await soon(() => expect(mei.events.at(-1)).toEqual(['onAgreeJoinConf', { agree: false }]));
    // The code is right, but the host's refusal outlasts the first try: for an uninvited person
    // `mayJoin` looks at the verdict before it thinks of the waiting room.
    expect(await mei.join(meeting, { code })).toMatchObject({ code: 2033 });
    expect(waiting()).toEqual([]);
  });

  test('a meeting that is unknown, over, full or for newer clients says so', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    const meeting = await lena.create({ invited: [omar.userId] });
    expect(await omar.join({ ...meeting, conferenceId: '123' })).toMatchObject({ code: 2001 });

    // Lena takes the only place, so an invitation doesn't help Omar. The places are raised again
    // before the version is tried, so that each refusal has one cause.
    world.service.control.meetings.setOptions({ places: 1 });
    await lena.join(meeting);
    expect(await omar.join(meeting)).toMatchObject({ code: 2009 });
    world.service.control.meetings.setOptions({ places: 9, lowestVersion: '1.0.9.301' });
    expect(await omar.join(meeting)).toMatchObject({ code: 5000 });
    // Back to a version that Omar's client meets, so that the codes below come from the state of
    // the meetings.
    world.service.control.meetings.setOptions({ lowestVersion: '1.0.9.300' });

    const short = await lena.create({ invited: [omar.userId], minutes: 1 });
    // The very moment of the end already counts as over, since `isOver` compares with `<=`. Nobody
    // has joined this meeting, so no one inside keeps it going.
    vi.useFakeTimers({ toFake: ['Date'], now: short.endTime });
    expect(await omar.join(short)).toMatchObject({ code: 2005 });
    vi.useRealTimers();
    // With real time back, it is the leaving of its last person that makes the first meeting over.
    await lena.leave();
    expect(await omar.join(meeting)).toMatchObject({ code: 2005 });
    world.service.control.accounts.ageTokens('omar');
    expect(await omar.join(meeting)).toMatchObject({ code: 401 });
    expect(await omar.ask('checkRelations', { userId: lena.userId, conferenceIds: [] })).toMatchObject({ code: 401 });
  });
});

test('meetings are listed for their people, page by page, with names of the own site only', async () => {
  // A client of another site, so Aiko's account doesn't belong to the site of Lena and Omar.
  const client = testClient(world.service.address, 'JP');
  await client.create('aiko');
  const aiko = await client.signIn('aiko', 'long enough');
  const [lena, omar, mei] = [open('lena'), open('omar'), open('mei')];
  const now = Date.now();
  // Created as c, a, b, but starting in 30, 10 and 20 minutes. The expected a, b, c is therefore
  // the order of the starts and not that of creation.
  for (const [index, topic] of ['c', 'a', 'b'].entries())
    await lena.create({ topic, type: 'schedule', start: now + [30, 10, 20][index]! * 60_000, invited: [omar.userId, aiko.userId] });
  const over = await lena.create({ topic: 'over', type: 'schedule', start: now, minutes: 1, invited: [omar.userId] });
  // Moves the clock to the end of `over`. The lists ask for ends from 1,000 seconds before `now`,
  // which would still take it in, so it is missing below because it has ended and not because of
  // that bound.
  vi.useFakeTimers({ toFake: ['Date'], now: over.endTime });

  const ask = (person: MeetingPerson, more = {}) =>
    person.ask('getConferenceList', {
      userId: person.userId,
      pageSize: 2,
      endTimeFrom: now - 1_000_000,
      onlyCreated: false,
      conferenceStates: [0, 1],
      ...more,
    });
  const topics = (answer: Awaited<ReturnType<typeof ask>>) =>
    answer.result!.conferenceList.map(({ conferenceSettings }) => conferenceSettings.topic);
  const first = await ask(omar);
  expect(topics(first)).toEqual(['a', 'b']);
  // Three meetings at two a page leave one for the second page. That page has no cursor, by which
  // a client knows that nothing follows.
  const second = await ask(omar, { cursor: first.result!.cursor });
  expect(topics(second)).toEqual(['c']);
  expect(second.result!.cursor).toBeUndefined();
  // Three ways to an empty list: Mei is invited to none of them, Omar has created none, and none
  // is in state 1.
  expect(topics(await ask(mei))).toEqual([]);
  expect(topics(await ask(omar, { onlyCreated: true }))).toEqual([]);
  expect(topics(await ask(omar, { conferenceStates: [1] }))).toEqual([]);

  // The people are listed with the host first and then in the order of the invitation, so Aiko is
  // third. Her id and site are given, but her nickname is null because she is of another site.
  const [, , third] = first.result!.conferenceList[0]!.participants;
  expect(third).toEqual({ userId: aiko.userId, siteId: '5', nickname: null, extensions: {} });
  // A meeting that doesn't exist is answered with `show: false` and not with an error.
  expect(await lena.ask('checkRelations', { userId: '', conferenceIds: ['1'] })).toMatchObject({
    result: { result: [{ conferenceId: '1', show: false }] },
  });
});

test('a planned meeting is changed and called off by its host alone, for everybody', async () => {
  const client = testClient(world.service.address, 'JP');
  await client.create('aiko');
  const aiko = await client.signIn('aiko', 'long enough');
  const [lena, omar, mei] = [open('lena'), open('omar'), open('mei')];
  const start = Date.now() + 60 * 60_000;
  const before = await lena.create({ type: 'schedule', start, invited: [omar.userId] });
  const { conferenceId } = before;
  // Replaces the whole plan: Omar is no longer among the participants, Mei and Aiko are new, and
  // the start moves by one minute.
  const change = {
    conferenceId,
    userId: lena.userId,
    ownerNickname: '',
    startTime: start + 60_000,
    duration: 15,
    chairmanId: lena.userId,
    chairmanNickname: '',
    participants: [mei.userId, aiko.userId].map((userId) => ({ userId, nickname: '', siteId: '7', extensions: {} })),
    conferenceSettings: { ...before.conferenceSettings, topic: 'Lunch <3' },
  };
  // Gives topics with starts relative to `start`, so 0 is the first plan and 60,000 the changed
  // one.
  const listed = async (person: MeetingPerson) => {
    const request = { userId: person.userId, pageSize: 9, endTimeFrom: 0, onlyCreated: false, conferenceStates: [0 as const] };
    const { result } = await person.ask('getConferenceList', request);
    return result!.conferenceList.map(({ conferenceSettings, startTime }) => [conferenceSettings.topic, startTime - start]);
  };

  expect(await omar.ask('updateConference', change)).toMatchObject({ code: 403 });
  // Beyond the last date that there is.
  expect((await lena.ask('updateConference', { ...change, startTime: 8.64e15 })).code).not.toBe(0);
  // Two changes have been refused by now, and neither has left a trace in the plan.
  expect(await listed(omar)).toEqual([['Tea', 0]]);
  const { result } = await lena.ask('updateConference', change);
  // One minute of delay and 15 of duration: the end is 16 minutes after the old start.
  expect(result!.conferenceInfo.endTime).toBe(start + 16 * 60_000);
  expect(result!.conferenceInfo.conferenceSettings.participantCode).toBe(before.conferenceSettings.participantCode);
  // Mei has gained the meeting and Omar has lost it, as the new participants replace the old ones.
  expect(await Promise.all([lena, mei, omar].map(listed))).toEqual([[['Lunch <3', 60_000]], [['Lunch <3', 60_000]], []]);

  // Who has the code of a meeting learns the names of its people, and of nobody else.
  const site = result!.conferenceInfo.participants.find(({ userId }) => userId === aiko.userId)!.siteId;
  // Asks for Omar too, who was taken out by the change, so his name must be missing from the
  // answer.
  const question = { userId: mei.userId, siteId: '7', targetUserSiteId: site, queryUserIds: [aiko.userId, omar.userId], conferenceId };
  const people = await mei.ask('queryLocalUserInfo', { ...question, code: before.conferenceSettings.participantCode });
  expect(people.result!.participants.map(({ extensions }) => extensions.username)).toEqual(['aiko']);
  // The code is right, but Omar is no longer invited, so he is answered as if there were no such
  // meeting.
  expect(await omar.ask('queryLocalUserInfo', { ...question, code: before.conferenceSettings.participantCode })).toMatchObject({ code: 2001 });

  // Whoever comes in time finds the meeting where it was.
  await lena.join(before);
  // While people are inside, an update that keeps the start is accepted; one that moves it, here
  // back by a minute, gets 2003.
  expect(await lena.ask('updateConference', change)).toMatchObject({ code: 0 });
  expect(await lena.ask('updateConference', { ...change, startTime: start })).toMatchObject({ code: 2003 });
  // She has to leave first, because a meeting with somebody in it can't be called off.
  await lena.leave();

  const cancellation = { conferenceId, userId: mei.userId, siteId: '7' };
  // Both send the same request with Mei's id in it. Lena's succeeds, so it is the person asking
  // who counts and not the `userId` in the request.
  expect(await mei.ask('removeConference', cancellation)).toMatchObject({ code: 403 });
  expect(await lena.ask('removeConference', cancellation)).toMatchObject({ code: 0 });
  expect(await Promise.all([lena, mei].map(listed))).toEqual([[], []]);
});

test('where a computer\'s clock is slow, meetings begin now or are refused, and one that is sent again is the first one', async () => {
  const lena = open('lena');
  const slow = Date.now() - 2 * 60 * 60_000;
  // The clock is two hours behind. A start more than one hour after its time can't come from that
  // clock, so the service must have set its own.
  expect((await lena.create({ start: slow })).startTime).toBeGreaterThan(slow + 60 * 60_000);
  const { conferenceSettings } = await lena.create({ type: 'schedule' });
  const names = { userId: lena.userId, ownerNickname: '', chairmanId: lena.userId, chairmanNickname: '' };
  // Gives the new meeting's id, or the code when there is none, so that one comparison covers
  // success and refusal.
  const send = async (startTime: number, requestId: string) => {
    const { code, result } = await lena.ask('createConference', { ...names, startTime, duration: 60, participants: [], conferenceSettings, requestId });
    return result?.conferenceInfo.conferenceId ?? code;
  };
  // With a duration of 60 minutes this planned meeting would have ended an hour ago.
  expect(await send(slow, 'a')).toBe(2005);
  // The refused try has not used up the request id `a`: it now creates a meeting. Sent once more,
  // `a` leads to that same meeting, while `b` makes another.
  const first = await send(Date.now(), 'a');
  expect([await send(Date.now(), 'a'), await send(Date.now(), 'b') === first]).toEqual([first, false]);
});

describe('in a meeting', () => {
  test('people find, hear of and reach each other, and the lists are ahead of what is told', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    const meeting = await lena.create({ topic: 'Tea' });
    const joined = await lena.join(meeting);
    expect(joined.result).toMatchObject({ conferenceId: meeting.conferenceId, chairmanId: lena.userId });
    await soon(() => expect(lena.names).toContain('onUpdateChairman'));

    // Omar isn't invited yet, so the meeting is unknown to him. Lena's invitation from inside
    // changes that, and he joins with what the second query tells him.
    expect(await omar.ask('queryConferenceInfo', { userId: '', ...meeting })).toMatchObject({ code: 2001 });
    expect(await lena.ask('inviteParticipants', [{ userId: omar.userId }])).toMatchObject({ code: 0 });
    const found = await omar.ask('queryConferenceInfo', { userId: '', conferenceId: meeting.conferenceId });
    const seen: string[][] = [];
    // Keeps the list as it is at the moment of the event. It must already hold Omar, since a
    // handler may look up whoever has just been announced.
    lena.conference.onUserJoin(() => void seen.push(lena.list));
    await omar.join(found.result!.conferenceInfo);
    expect(omar.list).toEqual([lena.userId, omar.userId]);
    await soon(() => expect(seen).toEqual([[lena.userId, omar.userId]]));
    await soon(() => expect([lena.greeted, omar.greeted]).toMatchObject([[expect.any(String)], [expect.any(String)]]));
    expect(omar.names).not.toContain('onUserJoin');

    const own = () => omar.conference.getLocalUser()!;
    const told = omar.events.length;
    await new Promise<void>((resolve) =>
      omar.conference.changeNickName('Omar the Great', () => {
        // Inside the callback the new name is already in the list, but no event has come yet: the
        // count still equals `told`. Moving this check after the callback would miss that order.
        expect([own().nickname, own().nicknameChanged, omar.events.length]).toEqual(['Omar the Great', 1, told]);
        resolve();
      }),
    );
    expect(await omar.ask('changeNickName', 'Administrator')).toMatchObject({ code: 2042 });
    await omar.ask('mute', { targetUserId: 'self', enableMic: 0 });
    expect(own().mic).toBe(0);
    // The accepted name brings the first two events and the muting the third. The refused name has
    // told nothing.
    expect(omar.names.slice(told)).toEqual(['onUserNameChange', 'onUserUpdate', 'onUserUpdate']);
    await soon(() => expect(lena.conference.getUserList()[1]).toMatchObject({ nickname: 'Omar the Great', mic: 0 }));
    // They are copies.
    lena.conference.getUserList()[1]!.mic = 1;
    expect(lena.conference.getUserList()[1]!.mic).toBe(0);

    for (const request of [omar.ask('inviteParticipants', [{ userId: world.signedIn.mei.userId }]), omar.leave(true)])
      expect(await request).toMatchObject({ code: 403 });
    // Ending the meeting for all was refused, yet Omar himself is out and Lena's meeting goes on.
    await soon(() => expect(lena.list).toEqual([lena.userId]));
  });

  test('without a camera people take part by sound', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    omar.camera.isBroken = true;
    const meeting = await lena.create({ invited: [omar.userId] });
    await lena.join(meeting);
    // The camera is asked for and fails, but joining still succeeds. The others see `camera: 0`,
    // which is what he has and not what he wished for.
    expect(await omar.join(meeting, { enableCamera: 1, code: meeting.conferenceSettings.participantCode })).toMatchObject({ code: 0 });
    await soon(() => expect(lena.conference.getUserList()[1]).toMatchObject({ mic: 1, camera: 0 }));
    expect(omar.events).toContainEqual(['onDevicesFailed', ['camera']]);
    expect(await omar.ask('muteCamera', { targetUserId: 'self', enableCamera: 1 })).toMatchObject({ code: '100002' });

    // His headset is pulled out.
    omar.microphone.turnOff();
    // Checked without waiting: his own list and event follow the device at once, while Lena's list
    // needs the way over the service.
    expect([omar.conference.getLocalUser()!.mic, omar.events.at(-1)]).toMatchObject([0, ['onUserUpdate', [{ mic: 0 }]]]);
    expect(omar.events).toContainEqual(['onDevicesFailed', ['microphone']]);
    await soon(() => expect(lena.conference.getUserList()[1]).toMatchObject({ mic: 0 }));
  });

  test('the own buttons follow the own devices at once, however long the server takes', async () => {
    const omar = open('omar');
    await omar.join(await omar.create());
    // From here on no answer reaches Omar's page, so whatever changes below is the work of his
    // client alone.
    omar.page.isDeaf = true;
    for (const enableMic of [0, 1] as const) {
      // Not awaited, because the answer can't arrive while the page is deaf.
      void omar.ask('mute', { targetUserId: 'self', enableMic });
      await Promise.resolve();
      await soon(() => expect([omar.microphone.isOn, omar.conference.getLocalUser()!.mic]).toEqual([enableMic === 1, enableMic]));
      expect(omar.events.at(-1)).toMatchObject(['onUserUpdate', [{ mic: enableMic }]]);
    }
    // The headset that has just been switched on is pulled out.
    omar.microphone.turnOff();
    expect(omar.conference.getLocalUser()!.mic).toBe(0);
    expect(omar.events).toContainEqual(['onDevicesFailed', ['microphone']]);
    omar.page.isDeaf = false;
    omar.page.cut();
  });

  test('the host ends it for all, or leaves it to the others, and whoever has the code becomes host', async () => {
    const [lena, omar, mei] = [open('lena'), open('omar'), open('mei')];
    const meeting = await lena.create({ invited: [omar.userId, mei.userId] });
    const { participantCode, chairmanCode } = meeting.conferenceSettings;
    await lena.join(meeting);
    await omar.join(meeting, { code: participantCode });
    await lena.leave();
    await soon(() => expect(omar.events.at(-1)).toEqual(['onReleaseChairman', { userCombinedId: `${lena.userId}#pc` }]));

    await mei.join(meeting, { code: chairmanCode });
    // A combined id is the user id and the device id with `#` between them.
    const host = { chairmanId: mei.userId, chairmanDeviceId: 'pc', userCombinedId: `${mei.userId}#pc` };
    await soon(() => expect(omar.events.at(-1)).toEqual(['onUpdateChairman', host]));
    expect(await mei.leave(true)).toMatchObject({ code: 0 });
    await soon(() => expect(omar.events.at(-1)).toEqual(['onLeaveConf', 0]));
    // Whoever ends the meeting learns it from the answer and is not told by an event as well.
    expect(mei.names).not.toContain('onLeaveConf');
    expect(await lena.join(meeting)).toMatchObject({ code: 2005 });
  });

  test('the host ends it for all over a line that is just lost, also when the answer alone is', async () => {
    // In the first round the line is cut before the request, which can go out only after
    // reconnecting. In the second the request arrives and the meeting ends, but the answer goes
    // unheard; the client must still come to code 0, although the meeting is over by then.
    for (const isAnswerLost of [false, true]) {
      const [lena, omar] = [open('lena'), open('omar')];
      const meeting = await lena.create({ invited: [omar.userId] });
      await lena.join(meeting);
      await omar.join(meeting, { code: meeting.conferenceSettings.participantCode });
      const isOver = () => soon(() => expect(omar.events.at(-1)).toEqual(['onLeaveConf', 0]));
      if (!isAnswerLost) {
        lena.page.cut();
        await soon(() => expect(lena.names).toContain('onNetWorkError'));
      }
      lena.page.isDeaf = isAnswerLost;
      const ending = lena.leave(true);
      // Omar's event proves that the service has ended the meeting, so the cut below comes after
      // the deed and loses nothing but the answer.
      if (isAnswerLost) await isOver();
      lena.page.isDeaf = false;
      if (isAnswerLost) lena.page.cut();
      expect(await ending).toMatchObject({ code: 0 });
      await isOver();
    }
  });

  test('a meeting that runs over its end is there for all its people, until the last one has left', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    const meeting = await lena.create({ type: 'schedule', invited: [omar.userId], minutes: 10 });
    await lena.join(meeting);
    // A minute past the end, with both the clock and `endTimeFrom` beyond it. That the meeting is
    // still listed, read of and joined is due to Lena being inside.
    vi.useFakeTimers({ toFake: ['Date'], now: meeting.endTime + 60_000 });
    const listed = async () => {
      const request = { userId: omar.userId, pageSize: 9, endTimeFrom: Date.now(), onlyCreated: false, conferenceStates: [0 as const, 1 as const] };
      return (await omar.ask('getConferenceList', request)).result!.total;
    };
    expect([await listed(), (await omar.ask('queryConferenceInfo', { userId: '', conferenceId: meeting.conferenceId })).code]).toEqual([1, 0]);
    expect(await omar.join(meeting)).toMatchObject({ code: 0 });
    // Nobody calls off what others are in.
    expect(await lena.ask('removeConference', { userId: '', siteId: '', conferenceId: meeting.conferenceId })).toMatchObject({ code: 2003 });
    for (const person of [lena, omar]) await person.leave();
    expect([await listed(), (await omar.join(meeting)).code]).toEqual([0, 2005]);
  });

  test('nobody loses the place with the line or the service, and what has changed meanwhile is told afterwards', async () => {
    const { lena, omar, mei } = await meetOfThree();
    // Kept to compare after the restart: the same numbers in the same order show that people got
    // their old places back and not new ones.
    const uids = lena.conference.getUserList().map(({ mediaUid }) => mediaUid);

    const restart = await world.stopService();
    await soon(() => expect(omar.names).toContain('onWsReconnecting'));
    // A new name needs the service and fails without it. Muting oneself concerns the own device,
    // so it succeeds at once and reaches the others after the return.
    expect(await omar.ask('changeNickName', 'Nobody hears')).toMatchObject({ code: '100001' });
    expect(await omar.ask('mute', { targetUserId: 'self', enableMic: 0 })).toMatchObject({ code: 0 });
    expect(omar.conference.getLocalUser()!.mic).toBe(0);
    // She gives up, and the others hear of it with the first news.
    expect(await mei.leave()).toMatchObject({ code: '100001' });
    const told = lena.events.length;
    await restart();
    await soon(() => expect(lena.names.slice(told)).toContain('onWsReconnected'));
    await soon(() => expect(lena.conference.getUserList()[1]).toMatchObject({ userId: omar.userId, mic: 0 }));
    expect(lena.conference.getUserList().map(({ mediaUid }) => mediaUid)).toEqual(uids);
    expect(lena.names).not.toContain('onUserLeave');
  });

  test('a place is kept for six tries to come back, also when an answer is late; who comes later hears that it is over', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    const meeting = await lena.create({ invited: [omar.userId] });
    await lena.join(meeting);
    await omar.join(meeting, { code: meeting.conferenceSettings.participantCode });
    // Compares for equality, so the count has to be met exactly and runs on over both losses of
    // the line below.
    const attempts = (count: number) => omar.names.filter((name) => name === 'onWsReconnecting').length === count;
    await withFakeTime(async (pass) => {
      omar.page.cut();
      await pass(() => omar.names.includes('onNetWorkError'));
      omar.page.isDeaf = true;
      // A deaf page still records its frames. Waiting for a new one with `conferenceInfo` makes
      // sure that the service has answered a return of which Omar's client hears nothing.
      const heard = omar.page.frames.length;
      await pass(() => omar.page.frames.slice(heard).some((frame) => frame.includes('conferenceInfo')), 1);
      await pass(() => attempts(1));
      omar.page.isCut = true;
      await pass(() => attempts(2));
      omar.page.isCut = omar.page.isDeaf = false;
      await pass(() => omar.events.at(-1)![0] !== 'onWsReconnecting');
      expect(omar.names.slice(-2)).toEqual(['onStateChange', 'onWsReconnected']);

      omar.page.isCut = true;
      omar.page.cut();
      // Two tries belong to the first loss, so six more make 8. Lena must still see two people
      // after the sixth, and only then may the place lapse.
      await pass(() => attempts(8));
      expect(lena.list).toHaveLength(2);
      await pass(() => lena.list.length === 1);
      // The line is let through again only after the place is gone, so his return finds no place
      // and ends with reason 3.
      omar.page.isCut = false;
      await pass(() => omar.names.includes('onLeaveConf'));
      expect(omar.events.at(-1)).toEqual(['onLeaveConf', 3]);
    });
  });

  test('whose account session has ended goes on with a new token', async () => {
    const lena = open('lena');
    await lena.join(await lena.create());
    world.service.control.accounts.revokeSessions('lena');
    await soon(() => expect(lena.names).toContain('onServiceTokenExpired'));
    // The place is kept, but the client doesn't come back with the old token; it waits until it is
    // handed a new one.
    expect(lena.names).not.toContain('onWsReconnected');
    lena.conference.updateServiceToken((await testClient(world.service.address).signIn('lena')).accessToken);
    await soon(() => expect(lena.names).toContain('onWsReconnected'));
    expect(lena.list).toEqual([lena.userId]);
  });

  test('who signs out is gone before the others could take it for a lost line', async () => {
    const [lena, omar] = [open('lena'), open('omar')];
    const meeting = await lena.create({ invited: [omar.userId] });
    await lena.join(meeting);
    await omar.join(meeting, { code: meeting.conferenceSettings.participantCode });
    await withFakeTime(async (pass) => {
      const start = Date.now();
      world.service.control.accounts.revokeSessions('omar');
      await pass(() => lena.list.length === 1);
      // Taken for a lost line, Omar would stay in the list for `PLACE_KEPT`. Half of that tells
      // the two cases clearly apart.
      expect(Date.now() - start).toBeLessThan(PLACE_KEPT / 2);
    });
  });

  test('a closed window is gone at once; a killed client keeps its place until its person joins again', async () => {
    const { lena, omar, mei, meeting, code } = await meetOfThree();
    mei.page.close();
    await soon(() => expect(lena.list).toEqual([lena.userId, omar.userId]));

    // Omar's entry before his client is replaced, to be compared with the one after.
    const [, before] = lena.conference.getUserList();
    const told = lena.events.length;
    // It comes back by itself, as long as the device hasn't joined anew.
    const again = open('omar');
    await again.join(meeting, { code });
    // The new window has the same device, so it takes over and the first client is told state 6
    // instead of fighting for the place.
    await soon(() => expect(omar.events.at(-1)).toEqual(['onStateChange', 6]));
    await soon(() => expect(lena.names.slice(told)).toEqual(['onUserLeave', 'onUserJoin']));
    expect(lena.list).toEqual([lena.userId, omar.userId]);
    // Joining anew gives a new place with a new number, unlike coming back over a lost line, where
    // the number stays.
    expect(lena.conference.getUserList()[1]!.mediaUid).not.toBe(before!.mediaUid);

    // Another device of the same person has a place of its own.
    await open('omar', { deviceId: 'phone' }).join(meeting, { code });
    // The same user id stands in the list twice, once for each device.
    await soon(() => expect(lena.list).toEqual([lena.userId, omar.userId, omar.userId]));
  });
});

test('whoever comes and goes again and again is let in more slowly, and not once they have gone', async () => {
  const [lena, omar] = [open('lena'), open('omar')];
  const meeting = await lena.create({ invited: [omar.userId] });
  await lena.join(meeting);
  const { conferenceId, conferenceSettings } = meeting;
  const { accessToken } = world.signedIn.omar;
  const person = { accessToken, conferenceId, code: conferenceSettings.participantCode, deviceId: 'pc', version: '1.0.9.300' };
  // Replaces the first `http` only, which turns `https` into `wss` as well.
  const address = testClient(world.service.address).addresses.conferenceUrl.replace('http', 'ws') + LINE_PATH;
  // Each round sends a join and closes without waiting for the answer. Waiting for the close keeps
  // the rounds one after the other.
  for (let time = 0; time < 300; time++) {
    const line = new WebSocket(address);
    await once(line, 'open');
    line.send(JSON.stringify([1, 'join', person]));
    line.close(CLIENT_CLOSE.DONE);
    await once(line, 'close');
  }
  // The rounds may slow Omar down but don't shut him out: his real client still gets in.
  expect(await omar.join(meeting)).toMatchObject({ code: 0 });
  await soon(() => expect(lena.names.at(-1)).toBe('onUserJoin'));
  // Letting in each of the 300 would have told Lena of about as many. Fewer than 150 means that
  // many had gone before their turn and were dropped without being announced.
  expect(lena.names.filter((name) => name === 'onUserJoin').length).toBeLessThan(150);
});
