import type { Account, SharedRecord } from '../record';

/** By user id or by the name the person signs in with. */
export function findPerson({ accounts }: SharedRecord, person: string): Account {
  const account = accounts.find(person);
  if (!account) throw new Error(`Nobody is called "${person}"`);
  return account;
}
