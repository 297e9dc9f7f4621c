import type { FastifyPluginCallback } from 'fastify';
import type { ClassroomControl } from '../classroom/control';
import type { ConferenceOptions } from '../conference';
import type { FileControl } from '../mts/control';
import type { Account, SharedRecord } from '../record';
import type { Received, ReceivedEntry, ReceivedKind } from '../received';
import type { NewRelease, Releases } from '../updates';
import { Faults, type Fault } from './faults';
import { findPerson } from './person';

export type { Fault } from './faults';

interface Parts {
  record: SharedRecord;
  faults: Faults;
  received: Received;
  releases: Releases;
  conference: ConferenceOptions;
  mts: FileControl;
  classroom: ClassroomControl;
}

/** What tests can make happen. People are named by user id or by the name they sign in with. */
export class Control {
  readonly mts: FileControl;
  readonly classroom: ClassroomControl;
  readonly #record: SharedRecord;
  readonly #faults: Faults;
  readonly #received: Received;
  readonly #releases: Releases;
  readonly #conference: ConferenceOptions;

  constructor({ record, faults, received, releases, conference, mts, classroom }: Parts) {
    this.mts = mts;
    this.classroom = classroom;
    this.#record = record;
    this.#faults = faults;
    this.#received = received;
    this.#releases = releases;
    this.#conference = conference;
  }

  fault(fault: Fault): void {
    this.#faults.add(fault);
  }

  clearFaults(): void {
    this.#faults.clear();
  }

  /** The person's access tokens are over an hour old; the session stays. */
  ageTokens(person: string): void {
    this.#record.sessions.expireTokens(this.#find(person).id);
  }

  revokeSessions(person: string): void {
    this.#record.sessions.endAll(this.#find(person).id);
  }

  /** A new version of the document, 280 the user agreement or 10120 the privacy statement. */
  renewAgreement(agrType: number): void {
    this.#record.agreements.renew(agrType);
  }

  /** Also ends the person's sessions. */
  ban(person: string, banned = true): void {
    const { id } = this.#find(person);
    this.#record.accounts.change(id, { banned });
    if (banned) this.#record.sessions.endAll(id);
  }

  /** To the site of the country. The sessions stay, so that only the next sign-in finds out. */
  move(person: string, country: string): void {
    this.#record.accounts.change(this.#find(person).id, { country });
  }

  /** 1 and 2 make the person a minor, 0 an adult. */
  setAgeGroup(person: string, ageGroup: number): void {
    this.#record.accounts.change(this.#find(person).id, { ageGroup });
  }

  /** Groups and friend requests then ask for a phone number first. */
  takePhone(person: string, taken = true): void {
    const { withoutPhone } = this.#record.accounts;
    withoutPhone[taken ? 'add' : 'delete'](this.#find(person).id);
  }

  /** What clients have sent, oldest first. */
  received(kind: ReceivedKind): ReceivedEntry[] {
    return this.#received.list(kind);
  }

  receivedFile(entry: number): Buffer | undefined {
    return this.#received.file(entry);
  }

  /** Offers a built client as an update to all that are older. */
  publishRelease(release: NewRelease): Promise<void> {
    return this.#releases.publish(release);
  }

  /** What the meeting server asks of clients from now on. */
  setConference(options: Partial<ConferenceOptions>): void {
    Object.assign(this.#conference, options);
  }

  #find(person: string): Account {
    return findPerson(this.#record, person);
  }
}

type Method = (...args: unknown[]) => unknown;

function methodsOf(part: object, prefix = ''): [string, Method][] {
  const names = Object.getOwnPropertyNames(Object.getPrototypeOf(part)).filter((name) => name !== 'constructor');
  return names.map((name) => [prefix + name, (part as Record<string, Method>)[name]!.bind(part)]);
}

/** POST /control/ and the method's name, such as "ban" or "mts.expireFiles", with a JSON list of its arguments. */
export function controlServer(control: Control): FastifyPluginCallback {
  const methods = new Map([
    ...methodsOf(control),
    ...methodsOf(control.mts, 'mts.'),
    ...methodsOf(control.classroom, 'classroom.'),
  ]);
  return (app, _options, done) => {
    app.post<{ Params: { method: string }; Body: unknown[] }>(
      '/:method',
      { schema: { body: { type: 'array' } } },
      async ({ params, body }, reply) => {
        const method = methods.get(params.method);
        if (!method) return reply.code(404).send({ error: `No control "${params.method}"` });
        try {
          return (await method(...body)) ?? {};
        } catch (error) {
          return reply.code(400).send({ error: (error as Error).message });
        }
      },
    );
    done();
  };
}
