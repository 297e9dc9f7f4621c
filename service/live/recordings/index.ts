import { createWriteStream, mkdirSync } from 'node:fs';
import { readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { PLAYBACK_STATUS } from '@/classroom/common/records';
import type { School } from '../../classroom/school';
import { Folder } from '../../folder';
import { storedForm, type StoredPacket } from './packets';
import { makeVideo } from './video';

const PIECE = '.piece';
const VIDEO = 'lesson.mp4';
const UNFINISHED = 'unfinished.mp4';

/** Where the packets of one stream go. */
export interface Recorder {
  write(packet: StoredPacket): void;
  close(): void;
}

/**
 * The recordings of lessons. While a lesson goes on, its packets are written down as they come, a file for each piece: so
 * nothing that has arrived is lost. A video is made of them when it has ended.
 */
export class RecordedLessons {
  readonly #folder: Folder;
  readonly #school: School;
  /** Pieces that are being written, by the lesson's id. */
  readonly #open = new Map<string, Set<Promise<void>>>();
  readonly #work = new Set<Promise<void>>();

  constructor(school: School, dataDir?: string) {
    this.#school = school;
    this.#folder = new Folder('recordings', dataDir);
  }

  /** Goes on with what the service has left unfinished, and lets go of what belongs to no lesson any more. */
  async start(): Promise<void> {
    const names = await readdir(this.#folder.path);
    const known = this.#school.recordings.all;
    for (const { lessonId, status } of known) if (status === PLAYBACK_STATUS.IN_THE_MAKING) this.finish(lessonId);
    const kept = new Set(known.map(({ fileId }) => fileId));
    for (const name of names) if (!kept.has(name)) await rm(this.#path(name), { recursive: true });
  }

  async stop(): Promise<void> {
    await Promise.all([...[...this.#open.values()].flatMap((pieces) => [...pieces]), ...this.#work]);
    this.#folder.close();
  }

  video(fileId: string): string | undefined {
    const isReady = this.#school.recordings.all.some((each) => each.fileId === fileId && each.status === PLAYBACK_STATUS.READY);
    return isReady ? join(this.#path(fileId), VIDEO) : undefined;
  }

  /** Another piece of the lesson. */
  record(lessonId: string): Recorder {
    const folder = this.#path(this.#school.recordings.begin(lessonId).fileId);
    mkdirSync(folder, { recursive: true });
    const file = createWriteStream(join(folder, `${Date.now()}${PIECE}`));
    const pieces = this.#open.get(lessonId) ?? new Set();
    this.#open.set(lessonId, pieces);
    const written = new Promise<void>((resolve) => file.on('error', console.error).on('close', resolve));
    pieces.add(written);
    void written.then(() => pieces.delete(written));
    return { write: (packet) => void file.write(storedForm(packet)), close: () => void file.end() };
  }

  /** The lesson has ended. */
  finish(lessonId: string): void {
    const recording = this.#school.recordings.of(lessonId);
    if (!recording || recording.status === PLAYBACK_STATUS.READY) return;
    this.#school.recordings.setStatus(lessonId, PLAYBACK_STATUS.IN_THE_MAKING);
    const work = this.#make(lessonId, this.#path(recording.fileId)).catch(console.error);
    this.#work.add(work);
    void work.then(() => this.#work.delete(work));
  }

  async #make(lessonId: string, folder: string): Promise<void> {
    await Promise.all(this.#open.get(lessonId) ?? []);
    this.#open.delete(lessonId);
    const names = (await readdir(folder)).filter((name) => name.endsWith(PIECE)).sort();
    const pieces = names.map((name) => join(folder, name));
    const isMade = await makeVideo(pieces, join(folder, UNFINISHED));
    if (isMade) await rename(join(folder, UNFINISHED), join(folder, VIDEO));
    this.#school.recordings.setStatus(lessonId, isMade ? PLAYBACK_STATUS.READY : PLAYBACK_STATUS.NONE);
    for (const piece of pieces) await rm(piece);
  }

  #path(fileId: string): string {
    return join(this.#folder.path, fileId);
  }
}
