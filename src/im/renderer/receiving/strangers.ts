import { scopedLogger } from '@/framework/common/logger';
import type { ReceivedMessage } from '@/platform/im/common/types';
import type { Session } from '../session';
import type { SocialLists } from '../store/social';

const log = scopedLogger('msgHandlers', 'imsns');

const FIRST_PAUSE = 2000;
const LONGEST_PAUSE = 60_000;

/**
 * Messages from people who are neither friends nor teammates, as far as is known. They wait here until the contacts were
 * fetched anew: then they go on, or are dropped. The others don't wait for them.
 */
export class Strangers {
  #waiting: ReceivedMessage[] = [];
  #isAsking = false;

  constructor(
    private readonly session: Pick<Session, 'userId' | 'over' | 'social'>,
    private readonly lists: Pick<SocialLists, 'isFriendOrTeammate'>,
    /** Takes those that may go on, in their order, and those that are dropped. */
    private readonly release: (known: ReceivedMessage[], dropped: ReceivedMessage[]) => void,
  ) {}

  /** Keeps the message if nobody knows its sender, or if an earlier one of the same sender still waits. */
  keep(message: ReceivedMessage): boolean {
    const { chatType, sender } = message;
    const isOpen = chatType !== 'chat' || sender === this.session.userId;
    if (isOpen || (this.lists.isFriendOrTeammate(sender) && !this.#waiting.some((each) => each.sender === sender))) return false;
    this.#waiting.push(message);
    void this.#ask();
    return true;
  }

  async #ask(): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    const { over, social } = this.session;
    let pause = FIRST_PAUSE;
    while (this.#waiting.length && !over.aborted) {
      const asked = new Set(this.#waiting);
      const isComplete = await this.#fetchContacts(social);
      if (over.aborted) break;
      const isKnown = ({ sender }: ReceivedMessage) => this.lists.isFriendOrTeammate(sender);
      const known = this.#waiting.filter(isKnown);
      // Who is missing in a part of the contacts may stand in the others.
      const dropped = this.#waiting.filter((message) => isComplete && asked.has(message) && !isKnown(message));
      const done = new Set([...known, ...dropped]);
      this.#waiting = this.#waiting.filter((message) => !done.has(message));
      for (const { msgId } of dropped) log.info('Nobody whom the user knows wrote', msgId);
      this.release(known, dropped);
      if (!isComplete && this.#waiting.length) {
        await new Promise((resolve) => setTimeout(resolve, pause));
        pause = Math.min(pause * 2, LONGEST_PAUSE);
      }
    }
    this.#isAsking = false;
  }

  async #fetchContacts({ changedGroups, contacts, groups }: Session['social']): Promise<boolean> {
    try {
      if (!(await contacts.syncContacts())) return false;
      // Somebody may have joined a team just before writing.
      const isComplete = await changedGroups.fetch();
      await groups.handleUpdateTeamMemberId();
      return isComplete;
    } catch (error) {
      log.error('The contacts could not be looked up:', error);
      return false;
    }
  }
}
