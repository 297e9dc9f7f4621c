import { scopedLogger } from '@/framework/common/logger';
import type { Id } from '../../../common/databaseRecords';
import { quietly } from '../../database';
import type { SocialParts } from '../parts';
import type { MemberSync } from './memberSync';

const log = scopedLogger('getContactList', 'imsns');

const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 60_000;

/**
 * Groups whose stored data hold no longer, or never came. They are fetched until that succeeds, whatever fails or ends
 * meanwhile: the database knows them.
 */
export class ChangedGroups {
  /** Each with the change that is to be fetched: a newer one takes its place. */
  #changes = new Map<string, symbol>();
  #fetching?: Promise<boolean>;
  #timer?: ReturnType<typeof setTimeout>;
  #pause = FIRST_PAUSE;

  constructor(
    private readonly database: SocialParts['database'],
    private readonly members: Pick<MemberSync, 'syncGroup'>,
    /** Hears which groups are in step again. */
    private readonly fetched: (groupIds: ReadonlySet<string>) => Promise<void>,
  ) {}

  /**
   * What is stored of the group holds no longer. Ends once that is noted: then the group is fetched anew until that
   * succeeds, also after a restart.
   */
  async add(groupId: Id): Promise<void> {
    this.#change(String(groupId));
    await this.#note(groupId, 1);
    void quietly(this.fetch());
  }

  /** Goes on with those that the last session has left. */
  async resume(): Promise<void> {
    for (const { group_id } of await this.database.queryChangedGroups()) this.#change(group_id);
    await this.fetch();
  }

  /** Fetches them now. False when some must wait for another try, which comes by itself. */
  fetch(): Promise<boolean> {
    if (this.#fetching) return this.#fetching;
    clearTimeout(this.#timer);
    const fetching = this.#fetch().finally(() => {
      if (this.#fetching === fetching) this.#fetching = undefined;
    });
    this.#fetching = fetching;
    return fetching;
  }

  /** The next person's groups are others. */
  end(): void {
    clearTimeout(this.#timer);
    this.#fetching = undefined;
    this.#pause = FIRST_PAUSE;
    this.#changes = new Map();
  }

  #change(groupId: string): void {
    // To the end: a fetch that is under way comes to it once more.
    this.#changes.delete(groupId);
    this.#changes.set(groupId, Symbol(groupId));
  }

  async #fetch(): Promise<boolean> {
    const changes = this.#changes;
    if (!changes.size) return true;
    const done = new Set<string>();
    const tried = new Set<symbol>();
    for (const [groupId, change] of changes) {
      tried.add(change);
      const taken = await this.members.syncGroup(groupId);
      if (changes !== this.#changes) return false;
      if (taken === 'unanswered') continue;
      done.add(groupId);
      if (changes.get(groupId) !== change) continue;
      changes.delete(groupId);
      await this.#note(groupId, 0);
    }
    await this.fetched(done);
    if (changes !== this.#changes) return false;
    if (!changes.size) {
      this.#pause = FIRST_PAUSE;
      return true;
    }
    if ([...changes.values()].some((change) => !tried.has(change))) return this.#fetch();
    log.info('Groups that could not be fetched yet:', changes.size);
    this.#timer = setTimeout(() => void quietly(this.fetch()), this.#pause);
    this.#pause = Math.min(this.#pause * 2, LONGEST_PAUSE);
    return false;
  }

  #note(groupId: Id, hasChanged: 0 | 1): Promise<void> {
    return this.database.setVersion(`changed_${groupId}`, hasChanged);
  }
}
