import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import type { SectionInfo } from '../../../common/records';
import { useClassroomStore, type SeriesDraft } from '../../server/store';
import { changeDraft, showSaved } from './drafts';

vi.mock('../../server/api', () => ({ api: {} }));

const lessons = (...all: [id: string, name: string][]) => all.map(([id, name]) => ({ id, name })) as SectionInfo[];

let sent: SeriesDraft;
beforeEach(() => {
  setActivePinia(createPinia());
  const store = useClassroomStore();
  store.selectDraftInfo = { timestamp: 1, name: 'Chess', draftStatu: true, sectionList: lessons(['a', 'Pawns'], ['b', 'Rooks']) };
  sent = store.selectDraftInfo;
});

/** Of a service that keeps no ids of lessons. */
const answer = { id: '7', name: 'Chess', sectionList: lessons(['', 'Pawns'], ['', 'Rooks']) };

test('lessons that come back without ids keep theirs', () => {
  expect(showSaved(sent, answer)).toBe(true);
  expect(useClassroomStore().selectDraftInfo).toEqual({ ...sent, id: '7', draftStatu: false });
});

test('a draft that was changed meanwhile learns its id and nothing else', () => {
  changeDraft({ name: 'Checkers' });
  expect(showSaved(sent, answer)).toBe(false);
  expect(useClassroomStore().selectDraftInfo).toEqual({ ...sent, id: '7', name: 'Checkers' });
});
