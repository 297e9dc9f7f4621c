/*
 * Checks what a host can do in a meeting and what the others are told of it. The tests use one
 * service; meet opens a new meeting with Lena as host and two guests, and call gives the code that
 * a request is answered with. Events may arrive after the answer, so they are awaited with hears
 * or soon. A person's events pile up during a test, which is why some tests note the length before
 * they act.
 */
import { expect, test } from 'vitest';
import { MeetingPeople, soon } from '../../test/support/meetingPeople';
import type { MeetingPerson } from '../../test/support/meetingPerson';
import type { HostCalls } from '@/platform/media/renderer/conference/hosting';
import type { ConfResponse } from '@/platform/media/renderer/conference/types';

const world = new MeetingPeople();
const { open } = world;

/** The code that the call is answered. */
function call({ conference }: MeetingPerson, name: keyof HostCalls, ...request: unknown[]): Promise<number | string> {
  // Taken off its object, the function runs without its `this`, so the calls of HostCalls must not
  // depend on one.
  const send = conference[name] as (...all: unknown[]) => void;
  return new Promise((resolve) => send(...request, ({ code }: ConfResponse) => resolve(code)));
}

const device = ({ userId }: MeetingPerson) => [userId, 'pc'] as const;
const idsOf = ({ userId }: MeetingPerson) => ({ userId, deviceId: 'pc' });
const combinedId = ({ userId }: MeetingPerson) => `${userId}#pc`;
const hostIs = (person: MeetingPerson) => ({ chairmanId: person.userId, chairmanDeviceId: 'pc', userCombinedId: combinedId(person) });
/**
 * For people who are in a meeting: without a local user, reading a field of the result throws.
 */
const own = ({ conference }: MeetingPerson) => conference.getLocalUser()!;
const turnMic = async (person: MeetingPerson, enableMic: 0 | 1) => (await person.ask('mute', { targetUserId: 'self', enableMic })).code;
/**
 * It searches everything the person has heard so far, so an equal event from earlier in the test
 * satisfies it as well.
 */
const hears = (person: MeetingPerson, ...event: unknown[]) => soon(() => expect(person.events).toContainEqual(event));

/** Lena's meeting, with the two others in it. */
async function meet({ speakers = 9 } = {}) {
  // The options belong to the service that the tests share and stay set, so the default of 9 also
  // undoes the 2 of another test.
  world.service.control.meetings.setOptions({ speakers });
  const [lena, omar, mei] = [open('lena'), open('omar'), open('mei')];
  const meeting = await lena.create({ invited: [omar.userId, mei.userId] });
  const guests = { code: meeting.conferenceSettings.participantCode };
  await lena.join(meeting);
  // The guests join one after the other, since tests find them by position in the user list: Omar
  // at 1, Mei at 2. Joining at once could swap them.
  for (const guest of [omar, mei]) await guest.join(meeting, guests);
  await soon(() => expect(lena.list).toHaveLength(3));
  return { lena, omar, mei, meeting, guests };
}

test('what only the host may do is refused to all others, and nothing happens', async () => {
  const { lena, omar, mei } = await meet();
  // Joining has already brought Mei events, so only those after this point count as caused by the
  // refused requests.
  const told = mei.events.length;
  const requests: Parameters<typeof call>[] = [
    [omar, 'setUserMediaState', ...device(mei), 0],
    [omar, 'transferChairman', ...device(omar)],
    [omar, 'kickOutUser', mei.userId, undefined],
    [omar, 'lockConference', true],
    [omar, 'enableAllShare', 0],
    [omar, 'lockScreen', ...device(omar), '1'],
    [omar, 'extendConference', 10],
    [omar, 'inviteUserShare', ...device(mei), 1],
    [omar, 'stopUserShare', ...device(mei)],
    [omar, 'putDownUserHand', ...device(mei)],
    [omar, 'applyChairman', '123456789'],
  ];
  // The name is compared along with the code so that a failure shows which request it was.
  for (const request of requests) expect([request[1], await call(...request)]).toEqual([request[1], 403]);
  for (const targetUserId of ['all', mei.userId]) {
    const target = { targetUserId, targetUserDeviceId: 'pc' };
    expect(await omar.ask('mute', { ...target, enableMic: 0 })).toMatchObject({ code: 403 });
    expect(await omar.ask('muteCamera', { ...target, enableCamera: 0 })).toMatchObject({ code: 403 });
  }
  expect(mei.events.slice(told)).toEqual([]);
  // Lena is host and gets past the check of rights; what fails is that Mei has no device called
  // tv.
  expect(await call(lena, 'lockScreen', mei.userId, 'tv', '1')).toBe(2004);
});

test('whom the host has muted without leave is heard once the host has asked, and so is who comes later', async () => {
  const { lena, omar, mei, meeting, guests } = await meet();
  // Mei is away when everybody is muted, so she can learn of it only from the answer to her next
  // join.
  await mei.leave();
  expect(await lena.ask('mute', { targetUserId: 'all', enableMic: 0, allowed: 0 })).toMatchObject({ code: 0 });
  await hears(omar, 'onAllMute', { enableMic: 0, allowed: 0 });
  expect(await turnMic(omar, 0)).toBe(0);
  // With allowed 0, turning off still works but turning on is refused, and the microphone itself
  // has to stay off too.
  expect(await turnMic(omar, 1)).toBe(403);
  expect([own(omar).mic, omar.microphone.isOn]).toEqual([0, false]);

  expect(await mei.join(meeting, guests)).toMatchObject({ result: { enableMic: 0, enableCamera: 1 } });
  expect([own(mei).mic, mei.microphone.isOn]).toEqual([0, false]);
  expect(await lena.ask('mute', { targetUserId: mei.userId, targetUserDeviceId: 'pc', enableMic: 1 })).toMatchObject({ code: 0 });
  await hears(mei, 'onMuteUser', { enableMic: 1 });
  // The host's asking is good for one switching on: on and off succeed, and the next on is refused
  // again. The awaits in the list run in order, which this relies on.
  expect([await turnMic(mei, 1), await turnMic(mei, 0), await turnMic(mei, 1)]).toEqual([0, 0, 403]);
  // The rule does not bind the host, who can turn the microphone off and on while the others are
  // muted.
  expect([await turnMic(lena, 0), await turnMic(lena, 1)]).toEqual([0, 0]);

  await lena.ask('mute', { targetUserId: 'all', enableMic: 0, allowed: 1 });
  expect(await turnMic(mei, 1)).toBe(0);
});

test('who presses a switch again before the answer is there is shown as they are, and not on against the host', async () => {
  const { lena, omar } = await meet();
  const turnCamera = (enableCamera: 0 | 1) => omar.ask('muteCamera', { targetUserId: 'self', enableCamera });
  /** What Lena reads once she has heard of everything. */
  const shown = async () => {
    // The raised hand serves as a marker. It is flipped, 0 to 1 or back, so that its arrival can
    // be noticed, and it is sent after the switches, so Lena should have their results by the time
    // she sees it.
    await call(omar, 'raiseHand', 1 - own(omar).raiseHands);
    const { raiseHands } = own(omar);
    const record = () => lena.conference.getUserList()[1]!;
    await soon(() => expect(record()).toMatchObject({ raiseHands }));
    return [record().mic, record().camera];
  };
  await turnCamera(1);
  // Both requests go out before either is answered. The last press counts, so the microphone ends
  // up on.
  await Promise.all([turnMic(omar, 0), turnMic(omar, 1)]);
  expect(await shown()).toEqual([1, 1]);
  await Promise.all([turnCamera(0), turnCamera(1)]);
  expect(await shown()).toEqual([1, 1]);

  await lena.ask('mute', { targetUserId: 'all', enableMic: 0, allowed: 0 });
  await hears(omar, 'onAllMute', { enableMic: 0, allowed: 0 });
  // The last press is again on, but the host has forbidden it, so the microphone must end at 0
  // both for Omar and in Lena's list. The camera stays at 1, as only microphones were muted.
  await Promise.all([turnMic(omar, 0), turnMic(omar, 1), turnMic(omar, 0), turnMic(omar, 1)]);
  expect([omar.microphone.isOn, await shown()]).toEqual([false, [0, 1]]);
});

test('as many may speak as the server allows; the right is taken, given, and goes with the host', async () => {
  const { lena, omar, mei, meeting, guests } = await meet({ speakers: 2 });
  // Lena and Omar take the two rights to speak, and Mei, who joins third, gets none.
  expect([own(omar), own(mei)]).toMatchObject([{ mediaState: 1, mic: 1 }, { mediaState: 0, mic: 0 }]);
  expect(await turnMic(mei, 1)).toBe(403);
  // Even the host cannot go over the limit: with two speaking, a third is refused until Omar's
  // right has been taken away.
  expect(await call(lena, 'setUserMediaState', ...device(mei), 1)).toBe(2009);
  await call(lena, 'setUserMediaState', ...device(omar), 0);
  await hears(omar, 'onChangeMediaState', { targetUserId: omar.userId, targetUserDeviceId: 'pc', mediaState: 0 });
  expect(await call(lena, 'setUserMediaState', ...device(mei), 1)).toBe(0);
  await soon(() => expect(own(mei).mediaState).toBe(1));
  expect(await turnMic(mei, 1)).toBe(0);

  // The hand goes up first so that the test can show that becoming host takes it down.
  await call(omar, 'raiseHand', 1);
  await soon(() => expect(lena.conference.getUserList()[1]).toMatchObject({ raiseHands: 1 }));
  expect(await call(lena, 'transferChairman', ...device(omar))).toBe(0);
  // Lena gives up her right along with the role. Omar gets it, and with Mei there are still two
  // who may speak.
  expect(own(lena)).toMatchObject({ role: 0, mediaState: 0 });
  for (const person of [lena, omar, mei]) await hears(person, 'onTransferChairman', hostIs(omar));
  expect(own(omar)).toMatchObject({ role: 1, mediaState: 1, raiseHands: 0 });
  // Handing the role over has its own event; onUpdateChairman is what people hear when somebody
  // claims it with the code.
  expect(mei.names).not.toContain('onUpdateChairman');

  // A client that was killed is still the host's.
  const again = open('omar');
  // He joins with the participants' code, so the role comes from his still being the host and not
  // from the code.
  await again.join(meeting, guests);
  expect(own(again)).toMatchObject({ role: 1, mediaState: 1 });

  // Nobody has to ask for a right that somebody has left behind.
  await mei.leave();
  await soon(() => expect(own(lena).mediaState).toBe(1));
});

/** What is said to them meanwhile stays away; then their line is given up, and they come back. */
async function inSilence({ page }: MeetingPerson, work: () => Promise<unknown>): Promise<void> {
  page.isDeaf = true;
  await work();
  page.isDeaf = false;
  page.cut();
}

test('what the host wants of somebody whose line is silent happens once the line is back, and once only', async () => {
  const { lena, omar } = await meet();
  const target = { targetUserId: omar.userId, targetUserDeviceId: 'pc' };
  // Only the events that carry a wish of the host are kept, so that those about the connection do
  // not disturb the comparison.
  const wishes = () => omar.events.filter(([name]) => ['onMuteUser', 'onInviteShare', 'onUserPutDown'].includes(name));
  await inSilence(omar, async () => {
    expect(await lena.ask('mute', { ...target, enableMic: 0 })).toMatchObject({ code: 0 });
    await call(lena, 'inviteUserShare', ...device(omar), 1);
  });
  const wanted = [['onMuteUser', { enableMic: 0 }], ['onInviteShare', idsOf(omar)]];
  // The whole list is compared, so a missing, repeated or reordered wish fails.
  await soon(() => expect(wishes()).toEqual(wanted));
  // He has heard these.
  omar.page.cut();
  // The first reconnection came from inSilence and the second from this cut. Waiting for both
  // gives a repeated wish the chance to show up before the list is compared again.
  await soon(() => expect(omar.names.filter((name) => name === 'onWsReconnected')).toHaveLength(2));
  expect(wishes()).toEqual(wanted);

  await inSilence(omar, () => call(lena, 'kickOutUser', ...device(omar)));
  // Omar was removed while his line was silent, so the last thing he hears is that he has left,
  // not onUserKickOut.
  await soon(() => expect(omar.events.at(-1)).toEqual(['onLeaveConf', 4]));
});

test('who is removed reads it, and may come back until the meeting is locked', async () => {
  const { lena, omar, mei, meeting, guests } = await meet();
  const pad = open('omar', { deviceId: 'pad' });
  await pad.join(meeting, guests);
  // Without a device id, all of Omar's devices are removed. Mei hears of the two in a single
  // event.
  await call(lena, 'kickOutUser', omar.userId, undefined);
  for (const device of [omar, pad]) await soon(() => expect(device.events.at(-1)).toMatchObject(['onUserKickOut', [{}, {}]]));
  await soon(() => expect(mei.events.at(-1)).toMatchObject(['onUserKickOut', [{ deviceId: 'pc' }, { deviceId: 'pad' }]]));
  expect(mei.list).toEqual([lena.userId, mei.userId]);

  expect(await omar.join(meeting, guests)).toMatchObject({ code: 0 });
  await call(lena, 'kickOutUser', ...device(omar));
  await call(lena, 'lockConference', true);
  await hears(mei, 'onLockConference', 1);
  expect(await omar.join(meeting, guests)).toMatchObject({ code: 2008 });
  // A client that was killed is still in it.
  expect(await open('mei').join(meeting, guests)).toMatchObject({ code: 0, result: { lock: 1 } });
  const { chairmanCode } = meeting.conferenceSettings;
  // The host's code does not get past the lock while there is a host. Once Lena has left, the same
  // code lets Omar in and makes him host.
  expect(await omar.join(meeting, { code: chairmanCode })).toMatchObject({ code: 2008 });
  await lena.leave();
  expect(await omar.join(meeting, { code: chairmanCode })).toMatchObject({ code: 0 });
  expect(own(omar).role).toBe(1);
});

test('who is shown to all is known to those who come later, until that person leaves', async () => {
  const { lena, omar, mei, meeting, guests } = await meet();
  await mei.leave();
  await call(lena, 'lockScreen', ...device(omar), '1');
  const notice = { ...idsOf(omar), userCombinedId: combinedId(omar) };
  await hears(omar, 'onLockScreen', { lock: 1, ...notice });
  // Mei has events from her first stay, so the three names are read from here on. They also fix
  // the order: she has joined before she hears who is shown.
  const before = mei.events.length;
  await mei.join(meeting, guests);
  await soon(() => expect(mei.names.slice(before, before + 3)).toEqual(['onJoinConf', 'onStateChange', 'onLockScreen']));
  await omar.leave();
  // Omar's leaving undoes the lock without the host doing anything, and the notice still names
  // him.
  await hears(mei, 'onLockScreen', { lock: 0, ...notice });
});

test('the order outlives a restart of the service, and who was away hears of it afterwards', async () => {
  const { lena, omar, mei, meeting, guests } = await meet();
  // This is set before the cut to keep the line down; a cut alone is followed by a reconnection.
  omar.page.isCut = true;
  omar.page.cut();
  await soon(() => expect(omar.names).toContain('onWsReconnecting'));
  await call(lena, 'enableAllShare', 0);
  await lena.ask('muteCamera', { targetUserId: 'all', enableCamera: 0, allowed: 0 });
  await call(lena, 'extendConference', 10);
  // Ten minutes are 600,000 milliseconds on top of the end time that the meeting was created with.
  const endTime = meeting.endTime + 10 * 60_000;
  await soon(() => expect(mei.events.at(-1)).toMatchObject(['onExtendConf', { conference: { endTime } }]));
  // Omar is away from before the orders until after the restart, so what he hears later must come
  // from what the service kept.
  const restart = await world.stopService();
  await restart();
  omar.page.isCut = false;
  await soon(() => expect(omar.names).toContain('onExtendConf'));
  await hears(omar, 'onAllShareEnable', 0);
  await hears(omar, 'onOpenAllCamera', { enableCamera: 0, allowed: 0 });
  await mei.leave();
  expect(await mei.join(meeting, guests)).toMatchObject({ result: { allShare: 0, enableCamera: 0 } });
});

test('people answer the host by name, and become host with the code when there is none', async () => {
  const { lena, omar, mei, meeting } = await meet();
  // Whoever it says it comes from.
  const data = JSON.stringify({ type: 1, userId: mei.userId, deviceId: 'pc' });
  // One target is unknown and Lena is listed 100 times. The unknown one must not spoil the call,
  // and Lena must hear it once.
  const targets = [{ userId: 'nobody', deviceId: 'pc' }, ...Array.from({ length: 100 }, () => idsOf(lena))];
  expect(await call(omar, 'notifyAppData', targets, data)).toBe(0);
  // The text claims to be from Mei, but the ids beside it are those of Omar, who sent it.
  await hears(lena, 'onNotifyAppData', { ...idsOf(omar), data });
  expect(lena.names.filter((name) => name === 'onNotifyAppData')).toHaveLength(1);
  expect(mei.names).not.toContain('onNotifyAppData');

  await call(mei, 'raiseHand', 1);
  await soon(() => expect(lena.conference.getUserList()[2]!.raiseHands).toBe(1));
  await call(lena, 'putDownUserHand', ...device(mei));
  await hears(mei, 'onUserPutDown', { users: [idsOf(mei)] });
  expect(own(mei).raiseHands).toBe(0);

  await lena.leave();
  // Nobody takes over when the host leaves; the others are told that the role is free.
  await hears(omar, 'onReleaseChairman', { userCombinedId: combinedId(lena) });
  const hostSeenBy = ({ conference }: MeetingPerson) =>
    new Promise((resolve) => conference.queryInConfernceInfo(({ result }) => resolve(result!.inConferenceInfo.chairmanId)));
  expect(await hostSeenBy(omar)).toBe('');
  // With no host the code is really compared, and a wrong one gives 2006. While there is a host,
  // the request is answered with 403.
  expect(await call(omar, 'applyChairman', '000000000')).toBe(2006);
  expect(await call(omar, 'applyChairman', meeting.conferenceSettings.chairmanCode)).toBe(0);
  await hears(mei, 'onUpdateChairman', hostIs(omar));
  expect(await hostSeenBy(mei)).toBe(omar.userId);
});

test('who changes something again and again is heard a few times, and keeps nobody else waiting', async () => {
  const { lena, omar, mei } = await meet();
  // The calls are not awaited, so 2000 are under way when Mei asks. Odd rounds raise the hand and
  // even ones lower it, which makes each a real change.
  for (let time = 1; time <= 2000; time++) void call(omar, 'raiseHand', time % 2);
  expect(await call(mei, 'raiseHand', 1)).toBe(0);
  await soon(() => expect(lena.conference.getUserList()[2]).toMatchObject({ raiseHands: 1 }));
  // Fewer than 100 updates for 2000 changes means that changes in quick succession are told
  // together. The count includes what Lena heard before.
  expect(lena.names.filter((name) => name === 'onUserUpdate').length).toBeLessThan(100);
  omar.page.isCut = true;
  omar.page.cut();
});
