import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll } from 'vitest';
import type { Lesson } from '../../service/classroom/school';
import type { Client, ClientOptions } from './client';
import { openLesson } from './lesson';
import { pageScript } from './pageScript';
import { enter, isIn } from './signIn';
import { testBrowser, type TestDevices } from './testDevices';
import { World, type WorldOptions } from './world';

/** People in lessons, with cameras and microphones that can be told apart. Their pages have `senses`. */
export class LessonWorld extends World {
  #folder!: string;
  #script!: string;

  constructor(options?: WorldOptions) {
    super(options);
    beforeAll(async () => {
      this.#folder = await mkdtemp(join(tmpdir(), 'orvane-lesson-'));
      this.#script = await pageScript('senses.ts', 'senses');
    });
    afterAll(() => rm(this.#folder, { recursive: true }));
  }

  with(devices: TestDevices): ClientOptions {
    return { env: { ORVANE_BROWSER: testBrowser(this.#folder, devices) } };
  }

  async signedIn(account: string, name: string, devices: TestDevices): Promise<Client> {
    const client = await this.start(undefined, this.with(devices));
    await enter(client, account);
    await isIn(client, name);
    return client;
  }

  async open(client: Client, role: 'creator' | 'student', lesson: Lesson): Promise<Page> {
    const page = await openLesson(client, role, lesson);
    await page.evaluate(this.#script);
    return page;
  }
}
