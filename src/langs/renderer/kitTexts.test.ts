import { expect, test } from 'vitest';
import { partsOfList } from '../lists';
import { readKitTexts } from './kitTexts';

test('Serbian is written in Latin letters, by the kit and in lists', async () => {
  const kit = await readKitTexts('sr_RS');
  expect(kit.el).toMatchObject({ select: { noData: 'Nema podataka' }, datepicker: { month1: 'januar' } });
  expect(JSON.stringify(kit)).not.toMatch(/\p{Script=Cyrillic}/u);
  expect(partsOfList('sr_RS', ['Ana', 'Bojan'])[1]!.value).toBe(' i ');
});
