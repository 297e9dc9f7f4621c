/*
 * Checks that notices survive a silent or lost line, and that none is told twice. A page can be
 * deaf, so that frames arrive but go unheard, or cut, so that its line is gone. The helpers
 * combine the two and wait for the reconnection, after which the tests compare everything a person
 * has heard since the start.
 */
import { expect, test, vi } from 'vitest';
import { withFakeTime } from '../../test/support/fakeTime';
import { soon, TestLesson } from '../../test/support/liveLesson';
import type { LivePerson } from '../../test/support/livePerson';

const world = new TestLesson();

/** What is said to them meanwhile stays away; then their line is given up, and they come back. */
async function inSilence(person: LivePerson, work: () => Promise<unknown>, ...saidMeanwhile: string[]): Promise<void> {
  const { page } = person;
  // Only frames after this point are searched, since an earlier one might hold the same text.
  const frames = page.frames.length;
  page.isDeaf = true;
  await work();
  // The words must have arrived at the deaf page before the line is cut. Otherwise this would test
  // what happens to notices that were still to be sent.
  for (const said of saidMeanwhile) await soon(() => expect(page.frames.slice(frames).join()).toContain(said));
  page.isDeaf = false;
  await comeBack(person);
}

async function comeBack(person: LivePerson): Promise<void> {
  // Earlier reconnections stay in the list, so the wait is for one more than there were.
  const times = person.heard('onWebsocketReconnected').length;
  person.page.cut();
  await soon(() => expect(person.heard('onWebsocketReconnected')).toHaveLength(times + 1));
}

test('what was said on a silent line is told afterwards, and nothing twice', async () => {
  const [lena, omar] = await world.begin();
  const send = (from: LivePerson, to: LivePerson, data: string) =>
    from.ask((cast, done) => cast.sendAppDataReq({ msgId: data, targetParticipants: [{ participantId: to.userId }], data }, done));
  const dataOf = (person: LivePerson) => person.heard('onAppDataNotify').map((notice) => (notice as { data: string }).data);

  await send(omar, lena, 'before');
  await soon(() => expect(dataOf(lena)).toEqual(['before']));
  await inSilence(
    lena,
    async () => {
      await omar.ask((cast, done) => cast.applyLinkMic({ liveId: '', expiredTime: 60 }, done));
      await send(omar, lena, 'the answer');
    },
    'the answer',
  );
  // Another reconnection without anything new: what was made up for the first time must not come
  // again.
  await comeBack(lena);
  expect(dataOf(lena)).toEqual(['before', 'the answer']);
  expect(lena.heard('onApplyLinkMicNotify')).toHaveLength(1);

  await inSilence(omar, () => send(lena, omar, 'the question'), 'the question');
  expect(dataOf(omar)).toEqual(['the question']);
});

test('whoever was away hears once that the lesson is over, also who has ended it, and after a restart of the service', async () => {
  const [lena, omar] = await world.begin();
  const end = () => lena.ask((cast, done) => cast.stopLiveCast(true, done));
  lena.page.isDeaf = true;
  // Not awaited, since the answer can't be heard while Lena's page is deaf.
  const ending = end();
  await inSilence(omar, async () => undefined, 'onEndLiveNotify');
  expect(omar.heard('onEndLiveNotify')).toEqual([{}]);
  lena.page.isDeaf = false;
  await comeBack(lena);
  // The lesson is over, but the answer to her request went unheard, so the request itself fails.
  expect(await ending).toMatchObject({ code: 100_001 });

  const { port } = new URL(world.service.address);
  await world.service.close();
  // The same port, so that the open pages find the service again.
  await world.start(Number(port));
  for (const person of [lena, omar]) {
    // The second time for both, as each has come back once before the restart.
    await soon(() => expect(person.heard('onWebsocketReconnected')).toHaveLength(2));
    expect(person.heard('onEndLiveNotify')).toEqual([{}]);
  }
});

test("a lesson goes on past its end while its tutor's place is kept, and is over for a tutor who comes later", async () => {
  const [lena, omar] = await world.begin();
  await withFakeTime(async (pass) => {
    // The end of the lesson has come, so from here on only the tutor's place keeps it going.
    vi.setSystemTime(world.lesson.endTime);
    lena.page.isCut = true;
    lena.page.cut();
    await pass(() => omar.heard('onExitLiveNotify').length > 0);
    lena.page.isCut = false;
    await pass(() => omar.heard('onJoinLiveNotify').length > 0);
    expect(omar.heard('onEndLiveNotify')).toEqual([]);

    lena.page.isCut = true;
    lena.page.cut();
    // This time she stays away until her place is given up, and that ends the lesson.
    await pass(() => omar.heard('onEndLiveNotify').length > 0);
    lena.page.isCut = false;
    await pass(() => lena.heard('onEndLiveNotify').length > 0);
    // Coming back to a finished lesson is told as its end, not as a failed reconnection.
    expect(lena.heard('onWebsocketReconnectFailed')).toEqual([]);
  });
});
