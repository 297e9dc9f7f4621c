import { expect, test } from 'vitest';
import { pageOf, readLayout, type DeskApp, type DeskScheduleItem } from './deskLayout';

const NOTHING = { apps: [], lessons: [], isHaveClasssApply: false, isShowMeetingCard: false };
const lesson = { text: 'Drawing' } as DeskScheduleItem;
const app = { name: 'Meetings' } as DeskApp;
const card = (layoutName: string, layoutId: number | string, ...list: unknown[]) => ({ layoutName, layoutId, dataList: [{ list }] });

test.each([
  ['lessons and meetings, by number or text', [card('remindercard', '39', lesson), card('flexviewcard', 5)], { lessons: [lesson], isHaveClasssApply: true, isShowMeetingCard: true }],
  ['lessons of another kind', [card('remindercard', 38, lesson)], { lessons: [lesson] }],
  ['a second list of apps', [card('appcentercard', 1), card('appcentercard', 1, app)], { apps: [app] }],
  ['cards without content, or unknown', [{ layoutName: 'flexviewcard', layoutId: 5 }, card('advert', 1, app)], {}],
])('cards: %s', (_case, cards, layout) => {
  expect(readLayout(cards, NOTHING)).toEqual({ ...NOTHING, ...layout });
});

test('lists that no card brings stay, but lessons and meetings are hidden', () => {
  const before = { apps: [app], lessons: [lesson], isHaveClasssApply: true, isShowMeetingCard: true };
  expect(readLayout([], before)).toEqual({ ...NOTHING, apps: [app], lessons: [lesson] });
});

test.each([
  ['ui://classroom/home', '/desk/classroom'],
  ['ui://conference', '/conference'],
  ['ui://settings', undefined],
  ['https://example.com/ui://conference', undefined],
])('the app at %s opens %s', (detailId, page) => {
  expect(pageOf({ ...app, detailId })).toBe(page);
});
