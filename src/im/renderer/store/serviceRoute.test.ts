import { createPinia, setActivePinia } from 'pinia';
import { expect, test } from 'vitest';
import type { TeamServiceItem } from '@/common/offers/team';
import { useServiceRoute } from './serviceRoute';

const LIST = 'http://a/voting#/list?groupId=1';

test('a service’s pages are left one by one, and its first one only for the settings that lie behind it', () => {
  setActivePinia(createPinia());
  const service = useServiceRoute();
  const look = () => [service.title, service.hasBack, service.hasStepsBack, service.isAtHome];
  service.open({ name: 'Vote' } as TeamServiceItem, 'bubbleBar');
  expect(look()).toEqual(['Vote', false, false, false]);
  service.moved('Tea?', `${LIST}&displayAt=3&contentKey=7`);
  expect(look()).toEqual(['Tea?', false, false, false]);
  service.moved('Votes', LIST);
  expect(look()).toEqual(['Votes', true, true, true]);
  service.moved('Tea?', `${LIST}&displayAt=3&contentKey=7`);
  expect(look()).toEqual(['Tea?', false, false, false]);

  service.open({ name: 'Vote' } as TeamServiceItem, 'groupManage');
  service.moved('Votes', LIST);
  expect(look()).toEqual(['Votes', true, false, true]);
});
