import { expect, test } from 'vitest';
import { buildListIndex, listedName } from './letterIndex';

test('names stand under their letters, Chinese ones under that of their reading, all others in front', () => {
  const names = ['张伟', '欧阳', '王芳', 'Bob', '12 Monkeys', 'Émile', 'Anna', '_x', 'alice', '', 'ßeta'];
  const index = buildListIndex([...names.map((nickName) => ({ nickName })), { nickName: 'Zed', remarkName: 'Al', grpName: 'Bee' }]);
  expect(index.map(({ listIndex, listIndexArr }) => [listIndex, ...listIndexArr.map(listedName).sort()])).toEqual([
    ['#', ...['', '_x', '12 Monkeys', 'Émile', 'ßeta'].sort()],
    ['A', 'Anna', 'alice'],
    ['B', 'Bee', 'Bob'],
    ['O', '欧阳'],
    ['W', '王芳'],
    ['Z', '张伟'],
  ]);
  // By the reader's order, not by the characters' numbers.
  expect(index[1]!.listIndexArr.map(listedName)).toEqual(['alice', 'Anna']);
});
