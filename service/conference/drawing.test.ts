/*
 * Follows one meeting through three people to check who may start, draw, clear and end drawings on
 * a shared screen. Requests go through small helpers that turn a callback into a promise, and
 * notices to the others are awaited with soon. The steps build on one another, so their order
 * matters.
 */
import { expect, test } from 'vitest';
import { MeetingPeople, soon } from '../../test/support/meetingPeople';
import type { MeetingPerson } from '../../test/support/meetingPerson';

const { open } = new MeetingPeople();

const PLACE = { x: 0, y: 0, width: 1600, height: 900 };
const PROFILE = { width: 1920, height: 1080, frameRate: 5, bitrate: 1500 };

type Answer = { code: number | string; result?: unknown };
/**
 * Resolves with the first answer given to done. A call that does not answer leaves the promise
 * pending until the test times out.
 */
const asked = (call: (done: (answer: Answer) => void) => void) => new Promise<Answer>(call);
const share = ({ conference }: MeetingPerson) =>
  asked((done) => conference.startShare({ shareType: 'screen', shareObject: { ...PLACE, displayId: PLACE }, encodeParams: PROFILE }, done));
const begin = ({ conference }: MeetingPerson) =>
  asked((done) => conference.startShareAnnotation({ allCanAnnotate: 1, annotateUserIds: [], shareScreenId: PLACE }, done));

test('who shares lets the others draw, also those who come later, until the share ends', async () => {
  const [lena, omar, mei] = [open('lena'), open('omar'), open('mei')];
  const meeting = await lena.create({ invited: [omar.userId, mei.userId] });
  await lena.join(meeting);
  await omar.join(meeting);
  // Omar is in the meeting but shares nothing yet, so his record has no share state and beginning
  // is refused.
  expect((await begin(omar)).code).toBe(403);
  await share(omar);
  expect(await begin(omar)).toMatchObject({ code: 0, result: { annotatePermission: { otherPermission: 17 } } });
  await soon(() => expect(lena.names).toContain('onStartShareAnnotation'));
  expect(omar.names).not.toContain('onStartShareAnnotation');
  expect(lena.conference.drawAnnotation(0xff0000)).toBe(0);

  await mei.join(meeting);
  // A name not heard yet has index -1, so this waits for the notice and also proves that it came
  // after the join.
  await soon(() => expect(mei.names.indexOf('onAnnotationStarted')).toBeGreaterThan(mei.names.indexOf('onJoinConf')));
  expect((await asked((done) => mei.conference.clearAnnotations({ clearType: 2 }, done))).code).toBe(403);
  // Ending is for the person who shares, however many may draw.
  expect((await asked((done) => mei.conference.endShareAnnotation({}, done))).code).toBe(403);

  await asked((done) => omar.conference.stopShare(done));
  await soon(() => expect([lena, omar, mei].every(({ names }) => names.includes('onEndShareAnnotation'))).toBe(true));
  expect(lena.conference.drawAnnotation(0xff0000)).not.toBe(0);
  // A new share begins without it.
  await share(omar);
  // Even the sharer is refused here, since the earlier drawing ended with its share and none was
  // begun for this one.
  expect((await asked((done) => omar.conference.clearAnnotations({ clearType: 0 }, done))).code).toBe(403);
});
