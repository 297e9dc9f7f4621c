/*
 * Checks the lists from which people are invited: their order by letter, and how friends are
 * merged with those who take part. The shared `friends` cover a plain nickname, a remark that
 * counts more than the nickname, and a blank name.
 */
import { expect, test } from 'vitest';
import type { ContactItem } from '@/common/offers/im';
import { byLetter, peopleToInvite } from './people';

const friend = (frdUID: string, nickName: string, remarkName = ''): ContactItem => ({
  frdUID,
  nickName,
  remarkName,
  imageURL: `https://pictures/${frdUID}`,
  relation: 0,
});
const friends = [friend('1', 'Ada'), friend('2', 'Bo', 'Uncle Bo'), friend('300000003', ' ')];

test('everybody can be found, whatever the name begins with', () => {
  const names = ['_x', '张伟', 'zoe', '12 Monkeys', 'Émile', 'Bob', '王芳'];
  const order = byLetter(names.map((name) => ({ id: name, name, picture: '' }))).map(({ name }) => name);
  // 王芳 is filed under W and 张伟 under Z, by their sound. The order within a group is left open, so
  // the later groups are sorted on both sides before they are compared.
  expect(order.slice(0, 2)).toEqual(['Bob', '王芳']);
  expect(order.slice(2, 4).sort()).toEqual(['zoe', '张伟'].sort());
  expect(order.slice(4).sort()).toEqual(['_x', '12 Monkeys', 'Émile'].sort());
});

test('whoever takes part is listed once, by the name that counts in the meeting', () => {
  const others = [
    { userId: '9', nickname: 'Me' },
    { userId: '2', nickname: 'Bo' },
    { userId: '2', nickname: 'Bo' },
    { userId: '1', nickname: 'Countess', nicknameChanged: 1 as const, headImg: 'https://meeting/1' },
    { userId: '4', nickname: 'Stranger' },
  ];
  const { friends: listed, invited } = peopleToInvite(friends, others, '9');
  expect(invited).toEqual([
    { id: '2', name: 'Uncle Bo', picture: 'https://pictures/2' },
    { id: '1', name: 'Countess', picture: 'https://meeting/1' },
    { id: '4', name: 'Stranger', picture: '' },
  ]);
  // Ada shows as Countess, the name she changed to in the meeting. The blank name gives way to the
  // id 300000003 with its middle masked.
  expect(listed.map(({ name }) => name)).toEqual(['Countess', 'Uncle Bo', '30***03']);
  expect(peopleToInvite([], others, '9')).toEqual({ friends: [], invited: [] });
});
