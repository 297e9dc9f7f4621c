/*
 * Checks who hears of a shared screen, and when: at its start, at its end, and after a lost line.
 * People act through their client's calls, and `soon` then waits until the notices they have heard
 * match. The order of the notices matters as much as their number, so histories of states are
 * compared whole.
 */
import { expect, test } from 'vitest';
import { soon, TestLesson } from '../../test/support/liveLesson';
import type { LivePerson } from '../../test/support/livePerson';

const world = new TestLesson();

const ENCODED = { width: 1600, height: 900, frameRate: 30, bitrate: 5000 };
const share = (person: LivePerson) =>
  person.ask<{ mediaUid: number }>((cast, done) => {
    const [shareObject] = cast.getShareScreenList();
    cast.startShare({ shareObject: shareObject!, shareType: 'screen', encodeParams: ENCODED }, done);
  });
/**
 * The share states in the order in which this person heard them, 1 for begun and 0 for over.
 */
const shown = (person: LivePerson) => person.heard('onReportDeskShareStateNotify').map((notice) => (notice as { shareState: number }).shareState);

test('students hear that their tutor shares a screen, also those who come later, and that it is over, whoever has ended it', async () => {
  const [lena, omar] = [world.open('lena'), world.open('omar')];
  await lena.teach();
  const { live } = (await omar.attend()).result!;
  const { mediaUid } = (await share(lena)).result!;
  await soon(() => expect(omar.heard('onReportDeskShareStateNotify')).toEqual([{ shareState: 1, shareMediaUid: mediaUid }]));
  const late = world.open('omar', { clientId: 'pc' });
  await late.attend(true);
  const answer = await late.ask((cast, done) => cast.queryLive({ liveId: live!.liveId }, done));
  expect(answer.result).toMatchObject({ desktopShare: { desktopShares: [{ mediaUid }] } });

  // The person has closed the shared window.
  lena.screen.stop();
  await soon(() => expect([shown(late), shown(lena)]).toEqual([[0], [0]]));
  await share(lena);
  lena.close();
  await soon(() => expect(shown(late)).toEqual([0, 1, 0]));
  // A student is refused, and the attempt leaves no screen track behind.
  expect(await share(late)).toMatchObject({ code: 403 });
  expect(late.screen.track).toBeUndefined();
});

test('a window that is closed while the line is lost is shown to nobody afterwards', async () => {
  const [lena, omar] = await world.begin();
  await share(lena);
  lena.page.isCut = true;
  lena.page.cut();
  // The window closes while nothing can be sent, so its end has to be told once the line is back.
  // Without that Omar's history would stay at [1].
  lena.screen.stop();
  lena.page.isCut = false;
  await soon(() => expect(shown(omar)).toEqual([1, 0]));
});

test('nor is one that is closed in the moment in which its sharing is told', async () => {
  const [lena, omar] = await world.begin();
  lena.screen.stopNextAtOnce();
  await share(lena);
  // Omar gets the 0 after the 1, so he isn't left with a picture that has ended. Lena hears just
  // the end, as in the first test.
  await soon(() => expect([shown(omar), shown(lena)]).toEqual([[1, 0], [0]]));
});
