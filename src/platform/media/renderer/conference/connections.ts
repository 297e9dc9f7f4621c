import type { UserMediaInfo } from '../../common/meetings';
import { watchFigures, type LinkFigures } from '../figures';
import type { Mesh, Source } from '../types';
import type { Happening } from './people';
import { statsOf } from './reports';
import { CONNECTION_STATE } from './types';

const STATS_INTERVAL = 2_000;

/** How somebody's picture is to come. */
export interface Wish {
  isOn: boolean;
  isLarge: boolean;
}

/** 0 is the own camera. */
export const sizeOf = (uid: number, width: number, height: number): Happening => [
  'onVideoSizeChanged',
  { uid, width, height, rotation: 0 },
];

/** The own device's connections to all others in a meeting: who is reached, and what comes from them. */
export class Connections {
  /** From whom something comes, and from whom nothing does any more. */
  readonly #present = new Set<string>();
  readonly #silent = new Set<string>();
  readonly #wishes = new Map<string, Wish>();
  readonly #subscriptions: (() => void)[];

  constructor(
    private readonly mesh: Mesh,
    private readonly own: string,
    users: () => UserMediaInfo[],
    private readonly tell: (happenings: Happening[]) => void,
  ) {
    this.#subscriptions = [
      mesh.on('size', (uid, width, height) => tell([sizeOf(Number(uid), width, height)])),
      mesh.on('connected', (uid) => {
        if (!this.#present.size) tell([['onStateChange', CONNECTION_STATE.MEDIA_LINKED]]);
        this.#present.add(uid);
        // Pages have taken the camera as off.
        if (this.#silent.delete(uid)) tell([['onUserUpdate', users().filter(({ mediaUid }) => mediaUid === uid)]]);
      }),
      mesh.on('lost', (uid) => {
        this.#present.delete(uid);
        this.#silent.add(uid);
        tell([['onUserOffLine', { uid: Number(uid) }]]);
        if (!this.#present.size) tell([['onStateChange', CONNECTION_STATE.MEDIA_UNLINKED]]);
      }),
    ];
    this.watch(STATS_INTERVAL, (figures) => statsOf(figures, users(), own));
  }

  picture(uid: string): Source | undefined {
    return this.mesh.picture(uid);
  }

  want(uid: string, change: Partial<Wish>): void {
    const wish = { isOn: true, isLarge: false, ...this.#wishes.get(uid), ...change };
    this.#wishes.set(uid, wish);
    const quality = wish.isLarge ? 'high' : 'low';
    this.mesh.want(uid, wish.isOn ? quality : 'none');
  }

  hear(uid: string, isHeard: boolean): void {
    this.mesh.hear(uid, isHeard);
  }

  receive(from: string, signal: string): void {
    this.mesh.receive(from, signal);
  }

  /** The line is back. */
  resume(): void {
    this.mesh.resume();
  }

  /** Who has joined gets a connection, and who has left has none any more. */
  follow(happenings: Happening[]): void {
    for (const [name, users] of happenings) {
      if (name === 'onUserLeave' || name === 'onUserKickOut') {
        for (const { mediaUid } of users) {
          this.mesh.remove(mediaUid);
          this.#present.delete(mediaUid);
          this.#silent.delete(mediaUid);
        }
      } else if (name === 'onUserJoin') {
        for (const { mediaUid: uid, shareMediaUid: shareUid } of users) if (uid !== this.own) this.mesh.add({ uid, shareUid });
      }
    }
  }

  /** Pages take an update for a sign of life. */
  stillSilent(happenings: Happening[]): Happening[] {
    const updated = happenings.flatMap(([name, users]) => (name === 'onUserUpdate' ? users : []));
    return updated.filter(({ mediaUid }) => this.#silent.has(mediaUid)).map(({ mediaUid }) => ['onUserOffLine', { uid: Number(mediaUid) }]);
  }

  /** Tells what the connections have carried, in this interval. */
  watch(interval: number, happeningsOf: (figures: Map<string, LinkFigures>) => Happening[]): void {
    const tell = (figures: Map<string, LinkFigures>) => this.tell(happeningsOf(figures));
    this.#subscriptions.push(watchFigures(() => this.mesh.measure(), interval, tell));
  }

  close(): void {
    for (const end of this.#subscriptions) end();
    this.mesh.close();
  }
}
