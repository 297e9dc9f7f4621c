/*
 * Tests how meetings are listed, planned, checked and created, against a meeting server that is
 * faked in memory. A test puts handlers into `server` under the names of requests; the mocked
 * `Conference` calls them and passes their result to the callback. The account is registered once
 * for all tests, while the handlers are removed before each. Tests about clocks set `TZ` to Berlin
 * and put it back at their end, since the zone would otherwise carry over into later tests.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ACCOUNT, type Account } from '@/framework/common/account';
import { injector } from '@/framework/common/injector';
import type { ConfCreateRequest, ConferenceInfo, Flag } from '@/platform/media/renderer/conference';
import { addDays } from '@/ui/dateTime/days';
import type { ConfConfig } from '../confConfig';
import { getConfList, getGlobalUserInfo, isModifiable, newMeetings } from './conferenceService';
import { newSchedule, plannableDays, planOf, reBuildConfInfo, verifyConfInfo, zoneOf } from './schedule';

/** Answers the requests, by their names. */
const server = vi.hoisted(() => ({}) as Record<string, (request: never) => unknown>);
// Vitest moves this call above the imports, which is why `server` is made with `vi.hoisted`: it
// has to exist by then. Everything in the module except `Conference` stays real.
vi.mock('@/platform/media/renderer/conference', async (original) => ({
  ...(await original<object>()),
  Conference: new Proxy(server, {
    // The handler is looked up only when the request is made, so a test can set or replace it at
    // any time before. A request without a handler throws.
    get: (handlers, name: string) => (request: never, callback: (answer: unknown) => void) => {
      const result = handlers[name]!(request);
      // Anything falsy from a handler counts as a failed request; tests return `undefined` or
      // `false` for that.
      callback(result ? { code: 0, result } : { code: 500, msg: '' });
    },
  }),
}));

beforeAll(() => {
  const account = { getAccountInfo: () => ({ userInfo: { userId: '1', userSiteId: 7 } }), getAT: () => ({ accessToken: 'a' }) };
  injector.register(ACCOUNT, account as unknown as Account);
});
beforeEach(() => {
  for (const name in server) delete server[name];
});

/**
 * A minute ahead, so that a meeting with this start hasn't begun yet, and `SOON - 120_000` is a
 * minute ago.
 */
const SOON = Date.now() + 60_000;
const meeting = (conferenceId: string, more: Partial<ConferenceInfo> = {}) =>
  ({ conferenceId, startTime: SOON, endTime: SOON + 45 * 60_000, participants: [], ...more }) as unknown as ConferenceInfo;

test('a list begins with the first page that has something to show', async () => {
  // The first page has nothing to show: one meeting is hidden by `checkRelations`, the other ended
  // a minute ago. On page 2, "b" has the same past end but stays, because its state is 1. So the
  // list begins with page 2 and hands on cursor 3.
  const pages: Record<string, object> = {
    '': { conferenceList: [meeting('hidden'), meeting('over', { endTime: SOON - 120_000 })], cursor: '2' },
    2: { conferenceList: [meeting('a'), meeting('hidden too'), meeting('b', { endTime: SOON - 120_000, conferenceState: 1 })], cursor: '3' },
    3: { conferenceList: [meeting('hidden')] },
  };
  server.getConferenceList = ({ cursor = '' }: { cursor?: string }) => pages[cursor];
  server.checkRelations = ({ conferenceIds }: { conferenceIds: string[] }) => ({
    result: conferenceIds.map((conferenceId) => ({ conferenceId, show: !conferenceId.startsWith('hidden') })),
  });
  const first = await getConfList();
  expect([first!.confList.map(({ conferenceId }) => conferenceId), first!.cursor]).toEqual([['a', 'b'], '3']);
  // An empty list is an answer, and differs from the `undefined` that a failed request gives
  // below.
  expect(await getConfList('3')).toEqual({ confList: [], cursor: undefined });
  pages['4'] = { conferenceList: [], total: 3 };
  expect(await getConfList('4')).toEqual({ confList: [], total: 3 });
  // Nobody takes a server that doesn't answer for a free day.
  expect(await getConfList('5')).toBeUndefined();
});

test('people of other sites are looked up a hundred at a time; who is not found keeps the place', async () => {
  const people = (count: number, siteId: string) =>
    Array.from({ length: count }, (_, at) => ({ userId: `${siteId}-${at}`, siteId, nickname: null, extensions: {} }));
  // Of the same site as the registered account, although the site is a text here and a number
  // there. This entry is therefore not looked up and comes back as it was.
  const near = { userId: '1', siteId: '7', nickname: 'Lena', extensions: { username: 'Lena', head_imd: 'https://lena' } };
  const asked: number[] = [];
  server.queryLocalUserInfo = ({ queryUserIds }: { queryUserIds: string[] }) => {
    asked.push(queryUserIds.length);
    // The second batch fails, which must neither stop the later ones nor drop its people.
    if (asked.length === 2) return undefined;
    return { participants: queryUserIds.map((userId) => ({ userId, extensions: { username: `N${userId}` } })) };
  };
  const conferenceSettings = { participantCode: '5' } as ConferenceInfo['conferenceSettings'];
  const found = await getGlobalUserInfo(meeting('a', { conferenceSettings, participants: [near, ...people(250, '5'), ...people(3, '1')] }));
  // The 250 people of site 5 are asked for as 100, 100 and 50, and the three of site 1 separately.
  // All 1 + 250 + 3 = 254 come back, but the 100 of the failed batch have no nickname, which
  // leaves 154.
  expect(asked).toEqual([100, 100, 50, 3]);
  expect([found.length, found.filter(({ nickname }) => nickname).length]).toEqual([254, 154]);
  expect([found[0], found.at(-1)!.nickname]).toEqual([near, 'N1-2']);
});

test('a form that nobody has touched changes nothing', () => {
  const settings = { topic: 'Tea', timeZone: 'GMT-03:30', mediaType: 1, joinType: '1', type: 'schedule' } as const;
  // On a clock at GMT-03:30 this is 22:00 of the day before. Taken apart into the form's fields
  // and put together again, it must give the same instant, zone and 90 minutes.
  const startTime = Date.parse('2027-10-31T01:30Z');
  const planned = meeting('a', { startTime, endTime: startTime + 90 * 60_000, conferenceSettings: settings as never });
  expect(planOf(reBuildConfInfo(planned))).toEqual({ ...settings, startTime, duration: 90, participants: [] });
});

test.each([undefined, SOON])('a meeting without a day is not sent (planned before: %s)', (planned) => {
  const plan = planOf({ ...newSchedule(), topic: 'Tea', date: '' });
  // Without a date there is no day whose offset could be used, yet the zone must still come out in
  // its full form.
  expect(plan.timeZone).toMatch(/^GMT[+-]\d\d:\d\d$/);
  expect(verifyConfInfo(plan, planned)?.text).toContain('CONF_SELECT_MEETING_START_TIME');
});

test('a time that the clocks leave out is none, unless a zone was picked that has it', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  // On this day Berlin's clocks jump from 02:00 to 03:00, so 02:30 doesn't exist there. At a fixed
  // GMT+01:00 it does, and is 01:30 UTC.
  const plan = (timeZone: string) => planOf({ ...newSchedule(), topic: 'Tea', date: '2027/03/28', time: '02:30', timeZone });
  expect(verifyConfInfo(plan(''))?.text).toContain('CONF_SELECT_MEETING_START_TIME');
  expect(plan('GMT+01:00 Rome').startTime).toBe(Date.parse('2027-03-28T01:30Z'));
  vi.unstubAllEnvs();
});

test('a meeting that is moved keeps the time on the clock of whoever moves it, or of the zone that was picked', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const moved = (startTime: string, timeZone: string, date: string) => {
    const [start, conferenceSettings] = [Date.parse(startTime), { topic: 'Tea', timeZone } as never];
    const { startTime: time, timeZone: zone } = planOf({ ...reBuildConfInfo(meeting('a', { startTime: start, endTime: start + 1, conferenceSettings })), date });
    return [new Date(time).toISOString().slice(0, 16), zone];
  };
  // In October 08:00 UTC is 10:00 in Berlin; 10:00 in November, after the change to winter time,
  // is 09:00 UTC, and the zone follows to GMT+01:00. A picked zone that isn't Berlin's keeps its
  // offset, so 13:45 at GMT+05:45 stays 08:00 UTC.
  expect(moved('2027-10-20T08:00Z', 'GMT+02:00', '2027/11/03')).toEqual(['2027-11-03T09:00', 'GMT+01:00']);
  expect(moved('2027-10-20T08:00Z', 'GMT+05:45', '2027/11/03')).toEqual(['2027-11-03T08:00', 'GMT+05:45']);
  // The second time that clocks show 02:30.
  expect(moved('2027-10-31T01:30Z', 'GMT+01:00', '2027/10/31')).toEqual(['2027-10-31T01:30', 'GMT+01:00']);
  vi.unstubAllEnvs();
});

test('all through the night in which the clocks go back, the next meeting can be planned', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  vi.useFakeTimers();
  // Runs from 01:50 summer time to 03:20 winter time, through both hours that begin at 02:00. Each
  // step lies ten minutes before a quarter of an hour, so the start that a new form suggests must
  // be exactly ten minutes away, also across the change.
  for (let now = Date.parse('2027-10-30T23:50Z'); now < Date.parse('2027-10-31T02:30Z'); now += 15 * 60_000) {
    vi.setSystemTime(now);
    const plan = planOf({ ...newSchedule(), topic: 'Tea' });
    expect([verifyConfInfo(plan), plan.startTime - now], new Date(now).toISOString()).toEqual([undefined, 10 * 60_000]);
  }
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

test('a meeting that is changed may have begun, but not be over', () => {
  const plan = { ...planOf({ ...newSchedule(), topic: 'Tea' }), duration: 60 };
  const begun = (minutes: number) => ({ ...plan, startTime: Date.now() - minutes * 60_000 });
  // Of 60 minutes, a start 30 minutes ago leaves half, while one 61 minutes ago leaves none. The
  // second argument is the start planned before; without it the meeting is new and may not begin
  // in the past.
  expect([verifyConfInfo(begun(30), SOON)?.field, verifyConfInfo(begun(61), SOON)?.field]).toEqual([undefined, 'start']);
  expect(verifyConfInfo(begun(30))?.field).toBe('start');
});

test('the calendar\'s last day is the last one that can be typed; a meeting that is later already stays', () => {
  const schedule = { ...newSchedule(), topic: 'Tea', time: '10:00' };
  const [, last] = plannableDays(zoneOf(schedule));
  const on = (date: string) => planOf({ ...schedule, date });
  const later = on(addDays(last, 1));
  expect([verifyConfInfo(on(last)), verifyConfInfo(later)?.field, verifyConfInfo(later, SOON)?.field]).toEqual([undefined, 'start', 'start']);
  // Beyond the last day only the unchanged start is accepted; having been planned for some other
  // time, as with `SOON` above, isn't enough.
  expect(verifyConfInfo(later, later.startTime)).toBeUndefined();
});

test('what nobody has answered is sent again as the same meeting, until there is one', async () => {
  const asked: ConfCreateRequest[] = [];
  server.createConference = (request: ConfCreateRequest) => {
    asked.push(request);
    // The first request gets `false` and so fails; from the second on there is a meeting.
    return asked.length > 1 && { conferenceInfo: meeting('a') };
  };
  const create = newMeetings();
  const { startTime, ...atOnce } = planOf({ ...newSchedule(), topic: 'Tea' });
  for (const plan of [atOnce, atOnce, atOnce, { ...atOnce, startTime }]) await create(plan);
  const [first, second, ...others] = asked.map(({ requestId }) => requestId);
  // The ids run A, A, B, C. The second request repeats the failed first one under its id; after
  // that success the same plan means another meeting and gets a new id, as does the last plan with
  // its start.
  expect([second, new Set([first, ...others]).size]).toEqual([first, 3]);
});

test('nobody reads that a meeting hasn\'t started while people are in it, or that began at once', () => {
  const confConfig = { localProfile: { aheadJoinTime: 30 }, serverProfile: {} } as ConfConfig;
  const planned = (type: string, conferenceState: Flag, startTime = Date.now() + 3_600_000) =>
    isModifiable(meeting('a', { startTime, conferenceState, conferenceSettings: { type } as never }), confConfig);
  // An hour ahead lies outside the 30 minutes of `aheadJoinTime`, a minute ahead within them.
  // State 1 and the type "instant" each rule it out even an hour ahead.
  expect([planned('schedule', 0), planned('schedule', 0, SOON), planned('schedule', 1), planned('instant', 0)]).toEqual([true, false, false, false]);
});
