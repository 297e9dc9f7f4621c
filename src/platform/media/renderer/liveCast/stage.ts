import type { Dispose } from '@/platform/runtime/common/channel';
import type { StageLineNotice } from '../../common/stage';
import { shareUidOf } from '../../common/stage';
import type { Mesh, MeshOptions, Source, Views } from '../types';
import type { Studio } from './studio';

export interface StageParts {
  openMesh(options: Omit<MeshOptions, 'log'>): Mesh;
}

interface StageOptions extends StageParts, Pick<MeshOptions, 'iceServers'> {
  uid: number;
  studio: Studio;
  views: Views;
  send(to: number, signal: string): void;
  /** This device isn't on the stage any more. */
  left(): void;
}

/** This device on a lesson's stage, where everybody is connected with everybody. */
export class Stage {
  readonly #options: StageOptions;
  /** Those who are there beside this device, with what ends their sound in the own mixer. */
  readonly #others = new Map<number, Dispose>();
  #mesh?: Mesh;
  /** Those from whom nothing comes. */
  readonly lost = new Set<number>();

  constructor(options: StageOptions) {
    this.#options = options;
  }

  take([name, notice]: StageLineNotice): void {
    if (name === 'signal') this.#mesh?.receive(String(notice.from), notice.signal);
    else this.#follow(notice.uids);
  }

  /** A camera or a shared screen, by its name. */
  picture(uid: number): Source | undefined {
    return this.#mesh?.picture(String(uid));
  }

  /** In full quality from now on. */
  enlarge(uid: number): void {
    this.#mesh?.want(String(uid), 'high');
  }

  get sounds(): [uid: number, sound: Source][] {
    return [...this.#others.keys()].map((uid) => [uid, this.#mesh!.sound(String(uid))!]);
  }

  /** Signals may have been lost. */
  resume(): void {
    this.#mesh?.resume();
  }

  close(): void {
    for (const uid of [...this.#others.keys()]) this.#remove(uid);
    this.#mesh?.close();
    this.#mesh = undefined;
  }

  #follow(uids: readonly number[]): void {
    const { uid: own, left } = this.#options;
    if (!uids.includes(own)) {
      this.close();
      left();
      return;
    }
    const others = uids.filter((uid) => uid !== own);
    for (const uid of [...this.#others.keys()]) if (!others.includes(uid)) this.#remove(uid);
    for (const uid of others) if (!this.#others.has(uid)) this.#add(uid);
  }

  #add(uid: number): void {
    this.#mesh ??= this.#openMesh();
    this.#mesh.add({ uid: String(uid), shareUid: String(shareUidOf(uid)) });
    // Who watches hears the whole stage.
    this.#others.set(uid, this.#options.studio.mixer.add(this.#mesh.sound(String(uid))!));
  }

  #openMesh(): Mesh {
    const { openMesh, studio, send, uid, iceServers } = this.#options;
    const mesh = openMesh({
      uid: String(uid),
      sources: { microphone: studio.voice, camera: studio.camera, screen: studio.screen },
      send: (to, signal) => send(Number(to), signal),
      iceServers,
    });
    mesh.on('lost', (other) => this.lost.add(Number(other)));
    mesh.on('connected', (other) => this.lost.delete(Number(other)));
    return mesh;
  }

  #remove(uid: number): void {
    this.lost.delete(uid);
    this.#others.get(uid)!();
    this.#others.delete(uid);
    for (const each of [uid, shareUidOf(uid)]) this.#options.views.remove(this.picture(each)!);
    this.#mesh!.remove(String(uid));
  }
}
