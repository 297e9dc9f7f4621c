import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, vi } from 'vitest';
import type { BusinessStates } from '@/platform/media/common/lives';
import type { Lesson } from '../../service/classroom/school';
import { startService, type Service } from '../../service';
import { READY_MADE_PASSWORD } from '../../service/record';
import { testClient, type SignedIn } from '../../service/testing';
import { LivePerson } from './livePerson';

const MINUTE = 60_000;

export const soon = (check: () => void) => vi.waitFor(check, { timeout: 10_000, interval: 5 });

export const states: BusinessStates = { logindevice: 'pc', room_start_time: '2027-01-01T10:00:00Z', muteAllStatus: 1 };

/** For each test a service with a lesson that Lena teaches to Omar, or to these, and soon ends. Mei has nothing to do with it. */
export class TestLesson {
  folder!: string;
  service!: Service;
  lesson!: Lesson;
  classId!: string;
  #signedIn!: Record<string, SignedIn>;
  #people: LivePerson[] = [];

  constructor(students = ['omar']) {
    beforeEach(async () => {
      this.folder = await mkdtemp(join(tmpdir(), 'orvane-lives-'));
      await this.start(0);
      const { create, signIn } = testClient(this.service.address);
      this.#signedIn = {};
      for (const name of new Set(['lena', 'omar', 'mei', ...students])) {
        await create(name, name, READY_MADE_PASSWORD);
        this.#signedIn[name] = await signIn(name);
      }
      const { classroom } = this.service.control;
      classroom.setTutor('lena');
      classroom.setTutor('mei');
      const times = { startTime: Date.now(), endTime: Date.now() + 5 * MINUTE };
      const { id, classId } = classroom.addCourse('lena', students);
      this.classId = classId!;
      this.lesson = classroom.addLesson(id, times);
    });
    afterEach(async () => {
      for (const person of this.#people.splice(0)) person.close();
      await this.service.close();
      await rm(this.folder, { recursive: true });
    });
  }

  async start(port: number): Promise<void> {
    this.service = await startService({ port, dataDir: this.folder });
  }

  open(name: string, options?: { clientId?: string; appVer?: string }): LivePerson {
    const person = new LivePerson(this.service.address, this.#signedIn[name]!, this.lesson.roomId, options);
    this.#people.push(person);
    return person;
  }

  /** Lena teaches, Omar attends. */
  async begin(): Promise<[lena: LivePerson, omar: LivePerson]> {
    const [lena, omar] = [this.open('lena'), this.open('omar')];
    expect(await lena.teach()).toMatchObject({ code: 0 });
    expect(await omar.attend()).toMatchObject({ code: 0 });
    await lena.ask((cast, done) => cast.businessStatesChanged(states, done));
    await soon(() => expect(omar.heard('onBusinessStatesChangedNotify')).toEqual([{ businessStates: states }]));
    return [lena, omar];
  }
}
