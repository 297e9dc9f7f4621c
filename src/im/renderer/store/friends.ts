import { shallowRef } from 'vue';
import { quietly } from '../database';
import type { Stranger } from '../people/friendRequests';
import type { PersonProfile } from '../people/openChatWith';
import type { FriendNotifyRecord } from '../records';
import type { Session } from '../session';

/** How far the user is with adding somebody. */
export type Adding =
  | { step: 'search' }
  /** Found, and a friend already. */
  | { step: 'friend'; person: PersonProfile }
  | { step: 'found'; person: Stranger }
  /** A few words to the person; there is a way back to one who was found. */
  | { step: 'note'; person: Stranger; hasWayBack: boolean };

/** What the user does about friends. Each function tells what came of it. */
export function friends(session: () => Session) {
  const requests = () => session().social.friendRequests;
  const settings = () => session().social.friendSettings;
  const adding = shallowRef<Adding>();
  return {
    /** The page shows it, whoever has begun. */
    adding,
    goOnAdding: (next: Adding | undefined) => void (adding.value = next),
    askToBeFriends: (person: PersonProfile) =>
      void (adding.value = { step: 'note', person: { ...person, needsNote: true }, hasWayBack: false }),

    /** Fetches something of the social network. False without an answer; `isAgain`: the person knows already that there is none. */
    hasFetched(fetch: () => Promise<unknown>, isAgain: boolean): Promise<boolean> {
      const { sns } = session().social;
      return sns.isAnswering(() => quietly(isAgain ? sns.inBackground(fetch) : fetch()));
    },

    findPerson: (account: string) => requests().find(account),
    sendRequest: (person: Stranger, note: string) => requests().ask(person, note),
    acceptRequest: (request: FriendNotifyRecord) => requests().accept(request),
    dismissRequest: (request: FriendNotifyRecord) => requests().dismiss(request),
    fetchRequests: () => session().social.friendNotifySync.getFrdNotifyAsync(),

    renamePerson: (person: PersonProfile, remarkName: string) => settings().rename(person, remarkName),
    removeFriend: (person: PersonProfile) => settings().remove(person),
  };
}
