import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { createWriteStream, mkdirSync } from 'node:fs';
import { readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { PLAYBACK_STATUS } from '@/classroom/common/records';
import type { School } from '../../classroom/school';
import { Folder } from '../../folder';
import type { Order } from './maker';
import { storedForm, type StoredPacket } from './packets';

const PIECE = '.piece';
const VIDEO = 'lesson.mp4';
const UNFINISHED = 'unfinished.mp4';

/** It is built beside the service: one that runs from its source makes no videos. */
const MAKER = join(import.meta.dirname, 'videoMaker.js');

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
  /** One video after the other: each may take much memory. */
  #work = Promise.resolve();
  #maker?: ChildProcess;
  #isOver = false;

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

  /** What isn't made then is left to the next service. */
  async stop(): Promise<void> {
    this.#isOver = true;
    this.#maker?.kill();
    await Promise.all([...[...this.#open.values()].flatMap((pieces) => [...pieces]), this.#work]);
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
    this.#work = this.#work.then(() => this.#make(lessonId, this.#path(recording.fileId))).catch(console.error);
  }

  async #make(lessonId: string, folder: string): Promise<void> {
    await Promise.all(this.#open.get(lessonId) ?? []);
    this.#open.delete(lessonId);
    const names = (await readdir(folder)).filter((name) => name.endsWith(PIECE)).sort();
    const pieces = names.map((name) => join(folder, name));
    const isMade = await this.#makeVideo({ pieces, file: join(folder, UNFINISHED) });
    if (isMade === undefined) return;
    if (isMade) await rename(join(folder, UNFINISHED), join(folder, VIDEO));
    this.#school.recordings.setStatus(lessonId, isMade ? PLAYBACK_STATUS.READY : PLAYBACK_STATUS.NONE);
    for (const piece of pieces) await rm(piece);
  }

  /** Answers nothing when the service ends first. */
  async #makeVideo(order: Order): Promise<boolean | undefined> {
    if (this.#isOver) return undefined;
    const maker = spawn(process.execPath, [MAKER], { stdio: ['ignore', 'inherit', 'inherit', 'ipc'], windowsHide: true });
    this.#maker = maker;
    let isMade: boolean | undefined;
    maker.on('message', (answer) => (isMade = answer as boolean));
    // Fails where nothing can be started, as after an update that has removed this Node.js.
    await once(maker, 'spawn');
    maker.send(order);
    await once(maker, 'close');
    if (isMade === undefined && !this.#isOver) throw new Error(`No video could be made of ${order.pieces[0]}`);
    return isMade;
  }

  #path(fileId: string): string {
    return join(this.#folder.path, fileId);
  }
}
