import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startService } from '../index';

let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'orvane-record-'))));
afterEach(() => rm(folder, { recursive: true }));

test('a record from before an update gets the columns that it lacks, and keeps what it holds', async () => {
  const first = await startService({ port: 0, dataDir: folder });
  const { classroom } = first.control;
  const lesson = classroom.addLesson(classroom.addCourse('lena', ['omar', 'mei']).id);
  await first.close();

  const record = new Database(join(folder, 'service.db'));
  record.exec(`
    ALTER TABLE course DROP COLUMN ready_made;
    ALTER TABLE conference DROP COLUMN ended;
    ALTER TABLE sign_in_answer DROP COLUMN time;
    INSERT INTO sign_in VALUES ('7', '${lesson.id}', 1000, 2000);
    INSERT INTO sign_in_answer (sign_in_id, user_id) SELECT '7', id FROM account WHERE name IN ('omar', 'mei');
  `);
  record.close();

  const second = await startService({ port: 0, dataDir: folder });
  await second.close();
  const updated = new Database(join(folder, 'service.db'));
  expect(updated.prepare('SELECT name, time FROM sign_in_answer JOIN account ON id = user_id ORDER BY name').all()).toEqual([
    { name: 'mei', time: null },
    { name: 'omar', time: null },
  ]);
  expect(updated.prepare('SELECT ready_made FROM course').pluck().all()).toContain(0);
  updated.close();
});
