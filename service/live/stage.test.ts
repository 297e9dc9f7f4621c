/*
 * Plays the ways onto the stage and off it with a tutor and up to nine students. The small helpers
 * each send one client request and give its answer, so a test can check the code and then wait for
 * what the others hear. Two ways lead up: raise a hand and be accepted, or be invited and agree;
 * in both the student still has to come up. Where places are given up after a while, fake time is
 * used, and `pass` lets it run until a condition holds.
 */
import { expect, test } from 'vitest';
import { withFakeTime } from '../../test/support/fakeTime';
import { soon, TestLesson } from '../../test/support/liveLesson';
import type { LivePerson } from '../../test/support/livePerson';

/**
 * Nine, one more than the stage holds.
 */
const STUDENTS = ['kim', 'noa', 'ana', 'ben', 'cai', 'dua', 'eli', 'fay', 'gus'];
/** Seconds. */
const DAY = 86_400;

const world = new TestLesson(STUDENTS);

/** Lena teaches, and these attend. */
async function begin(...names: string[]): Promise<[lena: LivePerson, ...students: LivePerson[]]> {
  const lena = world.open('lena');
  expect(await lena.teach()).toMatchObject({ code: 0 });
  const students = names.map((name) => world.open(name));
  // One after the other, so that everybody is in the lesson before a test goes on.
  for (const student of students) expect(await student.attend()).toMatchObject({ code: 0 });
  return [lena, ...students];
}

const raiseHand = (student: LivePerson) =>
  student.ask((cast, done) => cast.applyLinkMic({ liveId: '', expiredTime: DAY }, done));
const lowerHand = (student: LivePerson) => student.ask((cast, done) => cast.cancelApplyLinkMic({}, done));
/**
 * The tutor names the student by user id; the student's page needs no part in this.
 */
const accept = (tutor: LivePerson, { userId }: LivePerson) =>
  tutor.ask((cast, done) => cast.applyLinkMicAnswer({ applyParticipantId: userId, applyLinkMicResult: true }, done));
const invite = (tutor: LivePerson, { userId }: LivePerson) =>
  tutor.ask((cast, done) => cast.inviteLinkMic({ inviteeParticipantId: userId, expiredTime: DAY }, done));
const agree = (student: LivePerson) =>
  student.ask((cast, done) => cast.inviteLinkMicAnswer({ inviterParticipantId: '', inviteLinkMicResult: true }, done));
/**
 * The camera is on and the microphone off, so that the two states can be told apart in what others
 * hear.
 */
const comeUp = (student: LivePerson) =>
  student.ask((cast, done) => cast.startLinkMic({ enableCamera: true, enableMic: false, liveId: '' }, done));
const goDown = (student: LivePerson) => student.ask((cast, done) => cast.stopLinkMic(done));
/**
 * Takes several students at once, as the request carries a list.
 */
const hangUp = (tutor: LivePerson, ...students: LivePerson[]) =>
  tutor.ask((cast, done) => cast.abortLinkMic({ linkMicParticipantIds: students.map(({ userId }) => userId) }, done));

/**
 * Each step needs the one before: without an invitation there is nothing to agree to, and without
 * agreement `comeUp` is refused with 403.
 */
async function callUp(tutor: LivePerson, student: LivePerson): Promise<void> {
  const answers = [await invite(tutor, student), await agree(student), await comeUp(student)];
  expect(answers).toMatchObject([{ code: 0 }, { code: 0 }, { code: 0 }]);
}

/** Whoever comes onto the stage (1) or leaves it (0), as this person has heard it. */
const comings = (person: LivePerson) =>
  (person.heard('onReportLinkMicStatusNotify') as { linkMicParticipantId: string; linkMicResult: number }[]).map(
    ({ linkMicParticipantId, linkMicResult }) => [linkMicParticipantId, linkMicResult],
  );

test('one student raises a hand, another is called: all on the stage are connected, and everybody hears who is there', async () => {
  // The cast says how many students there are, since the type of `begin` leaves their number open.
  const [lena, kim, noa, ana] = (await begin('kim', 'noa', 'ana')) as [LivePerson, LivePerson, LivePerson, LivePerson];
  expect(await raiseHand(kim)).toMatchObject({ code: 0 });
  await soon(() => expect(lena.heard('onApplyLinkMicNotify')).toMatchObject([{ applyParticipant: { participantId: kim.userId } }]));
  expect(await accept(lena, kim)).toMatchObject({ code: 0 });
  await soon(() => expect(kim.heard('onApplyLinkMicResultNotify')).toEqual([{ applyLinkMicResult: true }]));
  expect(await comeUp(kim)).toMatchObject({ code: 0 });
  // Heard as 1 and 0, just as `comeUp` asked for them.
  await soon(() => expect(lena.heard('onReportLinkMicStatusNotify')).toMatchObject([{ cameraState: 1, micState: 0 }]));
  await callUp(lena, noa);
  expect(noa.heard('onInviteLinkMicNotify')).toMatchObject([{ inviterParticipant: { participantId: lena.userId } }]);
  // With the tutor and two students up, each of them has two others to connect to. The set makes
  // repeated greetings of the same person count once.
  for (const person of [lena, kim, noa]) await soon(() => expect([person.mesh.peers.size, new Set(person.mesh.greeted).size]).toEqual([2, 2]));
  // Ana stays in the audience and hears the same as those on the stage.
  for (const person of [lena, kim, ana]) await soon(() => expect(comings(person)).toEqual([[kim.userId, 1], [noa.userId, 1]]));

  await lena.ask((cast, done) => cast.muteAll({ enableMic: 0, allowUnmute: 1 }, done));
  await lena.ask((cast, done) => cast.muteRemote({ targetParticipantId: noa.userId, enableMic: 1 }, done));
  await soon(() => expect(noa.heard('onControlParticipantMicNotify')).toEqual([{ enableMic: 1 }]));
  // The tutor who mutes everybody isn't told to mute herself, hence the 0. Noa's own notice comes
  // under another name and doesn't count here.
  expect([lena, kim, noa, ana].map((person) => person.heard('onControlLiveMicNotify').length)).toEqual([0, 1, 1, 1]);

  await goDown(kim);
  await soon(() => expect(comings(ana).at(-1)).toEqual([kim.userId, 0]));
  // Going down also switches the camera off and drops the connections, at the student's own page.
  expect([kim.camera.isOn, kim.mesh.peers.size]).toEqual([false, 0]);
  await soon(() => expect(noa.mesh.peers.size).toBe(1));
  // Noa hears of it at once, but is taken down only when the time she has to go by herself is
  // over.
  await hangUp(lena, noa);
  await soon(() => expect(noa.heard('onAbortLinkMicNotify')).toHaveLength(1));
  // She doesn't go by herself.
  await soon(() => expect(comings(lena).at(-1)).toEqual([noa.userId, 0]));
  expect(noa.camera.isOn).toBe(false);

  // The tutor thinks better of it before the student has come.
  await raiseHand(kim);
  // From here on Kim may come up, and hanging up takes just that back.
  await accept(lena, kim);
  await hangUp(lena, kim);
  await soon(() => expect(kim.heard('onAbortLinkMicNotify')).toHaveLength(1));
  expect(await comeUp(kim)).toMatchObject({ code: 403 });
});

test('nobody comes onto the stage unasked, and only the tutor calls, mutes and hangs up', async () => {
  const [lena, kim, noa] = (await begin('kim', 'noa')) as [LivePerson, LivePerson, LivePerson];
  await callUp(lena, noa);
  // Lena has already heard things while Noa was called up, so only later events are compared
  // below.
  const told = lena.events.length;
  const attempts = [
    comeUp(kim),
    agree(kim),
    accept(kim, kim),
    invite(kim, kim),
    hangUp(kim, noa),
    kim.ask((cast, done) => cast.muteAll({ enableMic: 0, allowUnmute: 1 }, done)),
    kim.ask((cast, done) => cast.muteRemote({ targetParticipantId: noa.userId, enableMic: 0 }, done)),
    // Without a raised hand there is nothing to accept: the student hasn't agreed.
    accept(lena, kim),
  ];
  // Makes one expected refusal for each attempt, so the two lists stay equally long.
  expect(await Promise.all(attempts)).toEqual(attempts.map(() => expect.objectContaining({ code: 403 })));
  await raiseHand(kim);
  await lowerHand(kim);
  // A hand that was lowered can't be accepted any more.
  expect(await accept(lena, kim)).toMatchObject({ code: 403 });
  // Just the raised and lowered hand reached Lena; the refused attempts told her nothing.
  expect(lena.events.slice(told).map(([name]) => name)).toEqual(['onApplyLinkMicNotify', 'onCancelApplyLinkMicNotify']);
  // Kim's attempt to hang up has left Noa connected to the tutor.
  expect(noa.mesh.peers.size).toBe(1);
});

test('the stage holds eight students', async () => {
  const [lena, ...students] = await begin(...STUDENTS);
  // The ninth student is set apart, so the other eight fill the stage.
  const last = students.pop()!;
  // Hand and invitation both come while there is still space, as an invitation to a full stage
  // would be refused.
  await raiseHand(last);
  await invite(lena, last);
  for (const student of students) await callUp(lena, student);
  // A full stage answers with its own code, and the message holds the limit as JSON.
  for (const answer of [await accept(lena, last), await invite(lena, last)]) {
    expect([answer.code, JSON.parse(answer.msg!)]).toEqual([3002, { maxLinkMicLimit: 8 }]);
  }
  // Agreeing is possible while the stage is full, as space is checked only on coming up.
  await agree(last);
  expect(await comeUp(last)).toMatchObject({ code: 3002 });
  await goDown(students[0]!);
  // The refused try before has not used up the permission, so the free place can be taken without
  // another call.
  expect(await comeUp(last)).toMatchObject({ code: 0 });
});

test('whose connection is lost is off the stage, and so is everybody whose tutor is gone', async () => {
  const [lena, kim, noa] = (await begin('kim', 'noa')) as [LivePerson, LivePerson, LivePerson];
  await callUp(lena, kim);
  await callUp(lena, noa);
  await withFakeTime(async (pass) => {
    kim.page.isCut = true;
    kim.page.cut();
    // Lena has heard Kim come, Noa come and Kim go.
    await pass(() => comings(lena).length === 3);
    expect(comings(lena).at(-1)).toEqual([kim.userId, 0]);
    lena.page.isCut = true;
    lena.page.cut();
    // Kim came, Noa came, Kim went, and the fourth is Noa herself, who has to go because the tutor
    // is gone.
    await pass(() => comings(noa).length === 4);
    expect([comings(noa).at(-1), noa.camera.isOn]).toEqual([[noa.userId, 0], false]);
  });
});

test('who is away for a while comes back with the hand up, and can still come when called', async () => {
  const [lena, kim, noa] = (await begin('kim', 'noa')) as [LivePerson, LivePerson, LivePerson];
  await raiseHand(kim);
  await invite(lena, noa);
  await withFakeTime(async (pass) => {
    for (const { page } of [kim, noa]) {
      page.isCut = true;
      page.cut();
    }
    await pass(() => lena.heard('onExitLiveRoomNotify').length === 2);
    // Only Kim had a hand up. Noa's invitation is no hand, so nothing is taken back for her.
    expect(lena.heard('onCancelApplyLinkMicNotify')).toHaveLength(1);
    // Nobody who is away can be accepted, although the hand is kept for later.
    expect(await accept(lena, kim)).toMatchObject({ code: 403 });
    for (const { page } of [kim, noa]) page.isCut = false;
    // Two joined at first and two have come back, which makes four.
    await pass(() => lena.heard('onJoinLiveRoomNotify').length === 4);
  });
  await soon(() => expect(lena.heard('onApplyLinkMicNotify')).toHaveLength(2));
  expect(await accept(lena, kim)).toMatchObject({ code: 0 });
  // Noa agrees to the invitation from before she was away, so it has been kept all the while.
  expect([await comeUp(kim), await agree(noa), await comeUp(noa)]).toMatchObject([{ code: 0 }, { code: 0 }, { code: 0 }]);
});

test('hands stay up over a restart of the service, and whoever teaches anew finds them', async () => {
  const [lena, kim] = (await begin('kim')) as [LivePerson, LivePerson];
  await raiseHand(kim);
  const { port } = new URL(world.service.address);
  await world.service.close();
  // On the same port, as the open pages try the old address.
  await world.start(Number(port));
  for (const person of [lena, kim]) await soon(() => expect(person.heard('onWebsocketReconnected')).toHaveLength(1));
  // A new page has heard nothing yet, so the hand it gets must be shown to it anew.
  lena.close();
  const again = world.open('lena');
  await again.teach();
  await soon(() => expect(again.heard('onApplyLinkMicNotify')).toMatchObject([{ applyParticipant: { participantId: kim.userId } }]));
  expect(await accept(again, kim)).toMatchObject({ code: 0 });
  expect(await comeUp(kim)).toMatchObject({ code: 0 });
});
