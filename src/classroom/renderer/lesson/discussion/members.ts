import { nameSearch } from '@/common/nameSearch';
import type { LiveMember } from '../../../common/live';

const { compare } = new Intl.Collator('zh-u-co-pinyin');
/** Who is invited stands last. */
const PLACES = ['connected', 'disconnect', 'wait'];

/** Those whose names hold the searched text, by what they do and then by name. */
export function listMembers(members: readonly LiveMember[], search: string): { member: LiveMember; name: string }[] {
  const isFound = nameSearch(search.trim());
  return members
    .map((member) => ({
      member,
      name: member.extensions._nickname_media_service_,
      place: PLACES.indexOf(member.askStatus),
    }))
    .filter(({ name }) => isFound(name))
    .sort((a, b) => a.place - b.place || compare(a.name, b.name));
}
