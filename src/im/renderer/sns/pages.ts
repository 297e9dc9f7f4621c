import type { Id } from '../../common/databaseRecords';
import type { SnsClient } from './client';
import type { ListReply, SnsBody, SnsOperation, SnsReplies } from '@/common/socialNetwork';

const PAGE_SIZE = 100;

type ListOperation = { [O in SnsOperation]: SnsReplies[O] extends ListReply ? O : never }[SnsOperation];

export interface Changes<Entry> {
  entries: Entry[];
  /** Some page did not arrive: the same is to be asked for again. */
  isPartial: boolean;
  /** What the list has reached. To be kept only after all entries are stored, and not of a partial list. */
  version?: Id;
}

/** Asks for what changed in a list since `oldVersion`, page by page. */
export async function fetchChanges<Operation extends ListOperation, Entry>(
  sns: SnsClient,
  operation: Operation,
  body: SnsBody & { oldVersion: string },
  entriesOf: (reply: SnsReplies[Operation]) => Entry[] | undefined,
): Promise<Changes<Entry>> {
  const first = await sns.ask(operation, { ...body, fromSeq: 0 });
  if (!first) return { entries: [], isPartial: true };
  const entries = entriesOf(first) ?? [];
  const { newVersion, totalNum = 0 } = first as ListReply;
  for (let fromSeq = PAGE_SIZE; entries.length && fromSeq < totalNum; fromSeq += PAGE_SIZE) {
    const page = await sns.ask(operation, { ...body, newVersion, fromSeq });
    const more = page && entriesOf(page);
    if (!more) return { entries, isPartial: true };
    entries.push(...more);
  }
  return { entries, isPartial: false, version: newVersion };
}
