import type { Mesh, Source } from '@/platform/media/renderer/types';

/** In place of pictures the pages send each other greetings. */
export class TestMesh {
  /** Who was added. */
  readonly peers = new Set<string>();
  /** From whom a greeting has come. */
  readonly greeted: string[] = [];

  open(send: (uid: string, signal: string) => void): Mesh {
    const { peers, greeted } = this;
    peers.clear();
    const source: Source = { track: undefined, onChange: () => () => undefined };
    return {
      add({ uid }) {
        peers.add(uid);
        send(uid, 'hello');
      },
      remove: (uid) => void peers.delete(uid),
      receive: (uid) => void (peers.has(uid) && greeted.push(uid)),
      resume: () => undefined,
      picture: (uid) => (peers.has(uid) ? source : undefined),
      sound: (uid) => (peers.has(uid) ? source : undefined),
      hear: () => undefined,
      want: () => undefined,
      measure: async () => new Map(),
      on: () => () => undefined,
      close: () => peers.clear(),
    };
  }
}
