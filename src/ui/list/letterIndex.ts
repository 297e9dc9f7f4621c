/** What a contact or a group is listed by. */
export interface Named {
  grpName?: string;
  remarkName?: string;
  nickName?: string;
}

export interface LetterGroup<Entry> {
  /** "A" to "Z", or "#" for every other name. */
  listIndex: string;
  listIndexArr: Entry[];
}

const CHINESE = /^[\u4e00-\u9fa5]/;
const LETTERS = 'ABCDEFGHJKLMNOPQRSTWXYZ';
/** For each letter the first character whose reading begins with it, in the order of readings. */
const FIRST_READ = [...'吖丷嚓咑妸发旮哈讥咔垃呣拏噢妑七呥仨他屲夕丫帀'];
const byReading = new Intl.Collator('zh-u-co-pinyin');

export const listedName = ({ grpName, remarkName, nickName }: Named): string => grpName || remarkName || nickName || '';

function headingOf(name: string): string {
  const first = name[0] ?? '';
  const letter = CHINESE.test(first)
    ? (LETTERS[FIRST_READ.findLastIndex((character) => byReading.compare(character, first) <= 0)] ?? '')
    : first;
  const heading = letter.toUpperCase();
  return /^[A-Z]$/.test(heading) ? heading : '#';
}

/** Contacts or groups by name, under the letters with which they begin; "#" comes first. */
export function buildListIndex<Entry extends Named>(entries: readonly Entry[]): LetterGroup<Entry>[] {
  const groups = new Map<string, { name: string; entry: Entry }[]>();
  for (const entry of entries) {
    const name = listedName(entry);
    const heading = headingOf(name);
    const group = groups.get(heading);
    if (group) group.push({ name, entry });
    else groups.set(heading, [{ name, entry }]);
  }
  return [...groups]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([listIndex, group]) => ({
      listIndex,
      listIndexArr: group.sort((a, b) => byReading.compare(a.name, b.name)).map(({ entry }) => entry),
    }));
}
