import type { ContactItem } from '@/common/offers/im';
import { buildListIndex } from '@/ui/list/letterIndex';
import type { Person } from '@/ui/person';
import { normalizeNickname } from '../util';

/** Somebody in a meeting, or invited to one. */
export interface Invited {
  userId: string;
  nickname?: string | null;
  /** 1: the name was changed in the meeting, and counts more than a friend's. */
  nicknameChanged?: 0 | 1;
  headImg?: string;
}

interface PeopleToInvite {
  friends: Person[];
  /** Without the person `self`, and each once, with however many devices they take part. */
  invited: Person[];
}

/** Whoever has no friends invites nobody. */
export function peopleToInvite(contacts: readonly ContactItem[], others: readonly Invited[], self: string): PeopleToInvite {
  const friends = new Map(
    contacts.map(({ frdUID: id, remarkName, nickName, imageURL: picture }): [string, Person] => [
      id,
      { id, name: normalizeNickname({ nickname: remarkName || nickName, userId: id }), picture },
    ]),
  );
  const invited = new Map<string, Person>();
  for (const { userId: id, nickname, nicknameChanged, headImg } of friends.size ? others : []) {
    if (id === self || invited.has(id)) continue;
    const friend = friends.get(id);
    const name = (!nicknameChanged && friend?.name) || normalizeNickname({ nickname, userId: id });
    invited.set(id, { id, name, picture: headImg || friend?.picture || '' });
  }
  return { friends: [...friends.values()].map((friend) => invited.get(friend.id) ?? friend), invited: [...invited.values()] };
}

/** From A to Z, and then those who begin with anything else. */
export function byLetter(people: readonly Person[]): Person[] {
  const groups = buildListIndex(people.map((person) => ({ nickName: person.name, person })));
  if (groups[0]?.listIndex === '#') groups.push(groups.shift()!);
  return groups.flatMap(({ listIndexArr }) => listIndexArr.map(({ person }) => person));
}
