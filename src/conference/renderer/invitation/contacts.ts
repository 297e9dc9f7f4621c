/*
 * Gets the contacts by a way that depends on the window. The main window reads them from messaging
 * and turns a failure into an empty list; any other sends a request that the controller relays,
 * and waits for the message that brings the answer.
 */
import { CONTACT, type ContactItem } from '@/common/offers/im';
import { WINDOW_KIND } from '@/framework/common/windows';
import { injector, scopedLogger } from '@/framework/renderer';
import { runtime } from '@/platform/runtime/renderer';
import { CONFERENCE_RELAYS } from '../../common/messages';

/** The person's friends; none when messaging can't tell. The meeting's window asks the main one. */
export function getContacts(): Promise<readonly ContactItem[]> {
  return runtime.kind === WINDOW_KIND.MAIN ? readContacts() : askForContacts();
}

async function readContacts(): Promise<readonly ContactItem[]> {
  try {
    return (await injector.get(CONTACT)?.getUserContactList()) ?? [];
  } catch (error) {
    scopedLogger('contacts', 'conference').error('[getContacts] getContacts catch error', error);
    return [];
  }
}

function askForContacts(): Promise<readonly ContactItem[]> {
  return new Promise((resolve) => {
    // Listens before it asks, so that the answer can't be missed, and stops listening after the
    // first one.
    const end = runtime.on(CONFERENCE_RELAYS.CONTACTS, (contacts) => {
      end();
      resolve(contacts);
    });
    runtime.send(CONFERENCE_RELAYS.CONTACTS_WANTED);
  });
}
