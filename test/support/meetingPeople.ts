/*
 * Registers hooks that give each test a fresh service on a free port with its own data folder, and
 * sign in all accounts before the test begins. Tests then open people on that service, and the
 * hook afterwards takes everything down in reverse: people, service, folder. An instance has to be
 * created where vitest accepts hooks.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, vi } from 'vitest';
import { startService, type Service } from '../../service';
import { testClient, type SignedIn } from '../../service/testing';
import { MeetingPerson } from './meetingPerson';

const ACCOUNTS = ['lena', 'omar', 'mei'] as const;
type Account = (typeof ACCOUNTS)[number];

/** For each test of a file a service of its own, and the people who meet there; all end with it. */
export class MeetingPeople {
  service!: Service;
  signedIn!: Record<Account, SignedIn>;
  #folder!: string;
  #people: MeetingPerson[] = [];

  constructor() {
    beforeEach(async () => {
      this.#folder = await mkdtemp(join(tmpdir(), 'orvane-meetings-'));
      this.service = await startService({ port: 0, dataDir: this.#folder });
      const client = testClient(this.service.address);
      const people = await Promise.all(ACCOUNTS.map(async (account) => [account, await client.signIn(account)] as const));
      this.signedIn = Object.fromEntries(people) as Record<Account, SignedIn>;
    });
    afterEach(async () => {
      // Emptying the list keeps these people out of the next test. They leave one by one while the
      // service still runs, since leaving waits for an answer.
      for (const person of this.#people.splice(0)) await person.leave();
      await this.service.close();
      await rm(this.#folder, { recursive: true });
    });
  }

  readonly open = (account: Account, options?: { deviceId?: string; version?: string }): MeetingPerson => {
    const person = new MeetingPerson(this.service.address, this.signedIn[account], options);
    this.#people.push(person);
    return person;
  };

  /** Stops the service; what comes back starts it again where it was. */
  async stopService(): Promise<() => Promise<void>> {
    // Read before closing. With the same port and folder, the restarted service has its old
    // address and data, so clients can reconnect.
    const port = Number(new URL(this.service.address).port);
    await this.service.close();
    return async () => void (this.service = await startService({ port, dataDir: this.#folder }));
  }
}

export const soon = (check: () => void) => vi.waitFor(check, { timeout: 10_000, interval: 5 });
