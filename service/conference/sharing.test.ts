import { expect, test } from 'vitest';
import { MeetingPeople, soon } from '../../test/support/meetingPeople';
import type { MeetingPerson } from '../../test/support/meetingPerson';

const { open } = new MeetingPeople();

const share = ({ conference }: MeetingPerson) =>
  new Promise<number | string>((answer) => {
    const place = { x: 0, y: 0, width: 1600, height: 900 };
    const encodeParams = { width: 1920, height: 1080, frameRate: 5, bitrate: 1500 };
    conference.startShare({ shareType: 'screen', shareObject: { ...place, displayId: place }, encodeParams }, ({ code }) => answer(code));
  });
const stop = ({ conference }: MeetingPerson) => new Promise((answer) => conference.stopShare(({ code }) => answer(code)));
const sharers = ({ conference }: MeetingPerson) =>
  conference.getUserList().flatMap(({ userId, shareState }) => (shareState ? userId : []));
const told = ({ events }: MeetingPerson) =>
  events.flatMap(([name, notice]) => (name === 'onUserShare' ? [[notice.userId, notice.shareState]] : []));

async function meet() {
  const [lena, omar] = [open('lena'), open('omar')];
  const meeting = await lena.create({ invited: [omar.userId, open('mei').userId] });
  await lena.join(meeting);
  await omar.join(meeting);
  return { lena, omar, meeting };
}

test('one person shares at a time: the next one takes over, and who comes later hears of it', async () => {
  const { lena, omar, meeting } = await meet();
  const [hers, his] = [lena, omar].map(({ userId }) => userId);
  expect(await share(lena)).toBe(0);
  await soon(() => expect(told(omar)).toEqual([[hers, 1]]));
  expect(await share(omar)).toBe(0);
  await soon(() => expect(lena.screen.track).toBeUndefined());
  await soon(() => expect(told(lena)).toEqual([[hers, 1], [hers, 0], [his, 1]]));
  // It ends nobody else's.
  expect(await stop(lena)).toBe(0);
  expect(sharers(omar)).toEqual([his]);

  const mei = open('mei');
  await mei.join(meeting);
  await soon(() => expect(mei.names.indexOf('onUserShare')).toBeGreaterThan(mei.names.indexOf('onJoinConf')));
  omar.conference.leaveConference(false, () => undefined);
  await soon(() => expect([sharers(mei), told(mei)]).toEqual([[], [[his, 1], [his, 0]]]));
});

test('of two who begin at the same moment one is refused', async () => {
  const { lena, omar } = await meet();
  expect((await Promise.all([share(lena), share(omar)])).toSorted()).toEqual([0, 2027]);
  expect([lena, omar].filter(({ screen }) => screen.track)).toHaveLength(1);
});

test('what is shown and what the server says stay in step', async () => {
  const { lena, omar } = await meet();
  await share(omar);
  // He closes the window that he shares.
  omar.screen.stop();
  await soon(() => expect(sharers(lena)).toEqual([]));
  omar.screen.stopNextAtOnce();
  await share(omar);
  await soon(() => expect(told(lena).map(([, shareState]) => shareState)).toEqual([1, 0, 1, 0]));

  await new Promise((done) => lena.conference.enableAllShare(0, done));
  await soon(() => expect(omar.names).toContain('onAllShareEnable'));
  expect(await share(omar)).toBe(2014);
  expect(await share(lena)).toBe(0);
});

test('whom the host has invited may share once, unless the host forbids it anew', async () => {
  const { lena, omar } = await meet();
  const forbid = () => new Promise((done) => lena.conference.enableAllShare(0, done));
  const invite = () => new Promise((done) => lena.conference.inviteUserShare(omar.userId, 'pc', 1, done));
  await forbid();
  await invite();
  expect([await share(omar), await stop(omar), await share(omar)]).toEqual([0, 0, 2014]);
  await invite();
  await forbid();
  expect(await share(omar)).toBe(2014);
});
