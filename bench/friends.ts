import type { SharedRecord } from '../service/record';

/** Gives the first ready-made person so many friends more. */
export function addFriends(record: SharedRecord, count: number): { userId: string; friendIds: string[] } {
  const { id: userId } = record.accounts.find('lena')!;
  const friendIds = record.changes.run(() =>
    Array.from({ length: count }, (_, at) => {
      const friend = record.accounts.add({ name: `friend${at}`, nickname: `Friend ${at}`, passwordHash: '', country: '' })!;
      record.friends.join(userId, friend.id);
      return friend.id;
    }),
  );
  return { userId, friendIds };
}
