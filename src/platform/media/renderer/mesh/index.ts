import { Events } from '@/platform/runtime/common/events';
import type { Mesh, MeshEvents, MeshOptions, Source } from '../types';
import { Link } from './link';
import { RemotePicture } from './picture';
import { RemoteSound } from './sound';

/** More than an offer with its addresses. */
const MOST_EARLY = 50;

interface Member {
  link: Link;
  sound: RemoteSound;
  /** Camera and screen, as in `uids`. */
  pictures: readonly [RemotePicture, RemotePicture];
  uids: readonly [string, string];
}

export function openMesh({ uid: own, send, ...options }: MeshOptions): Mesh {
  const events = new Events<MeshEvents>(reportError);
  const members = new Map<string, Member>();
  /** Signals of peers that have heard of this page before it of them. */
  const early = new Map<string, string[]>();

  /** Whose picture it is, and whether the camera's or the screen's. */
  function find(uid: string): [Member, 0 | 1] | [] {
    for (const member of members.values()) {
      const place = member.uids.indexOf(uid);
      if (place !== -1) return [member, place as 0 | 1];
    }
    return [];
  }

  const pictureOf = (uid: string) =>
    new RemotePicture(
      (width, height) => events.emit('size', uid, width, height),
      () => events.emit('went', uid),
    );

  const remove = (uid: string) => {
    members.get(uid)?.link.close();
    members.delete(uid);
  };

  return {
    add({ uid, shareUid }) {
      if (members.has(uid)) return;
      const pictures = [pictureOf(uid), pictureOf(shareUid)] as const;
      const sound = new RemoteSound();
      const link = new Link({
        ...options,
        sound,
        pictures,
        isCaller: own < uid,
        send: (signal) => send(uid, signal),
        connected: () => events.emit('connected', uid),
        lost: () => events.emit('lost', uid),
      });
      members.set(uid, { link, sound, pictures, uids: [uid, shareUid] });
      for (const signal of early.get(uid) ?? []) link.receive(signal);
      early.delete(uid);
    },
    remove,
    receive(uid, signal) {
      const member = members.get(uid);
      if (member) member.link.receive(signal);
      else early.set(uid, [...(early.get(uid) ?? []), signal].slice(-MOST_EARLY));
    },
    resume() {
      for (const { link } of members.values()) if (!link.isConnected) link.call();
    },
    picture(uid): Source | undefined {
      const [member, place] = find(uid);
      return member?.pictures[place!];
    },
    sound: (uid) => members.get(uid)?.sound,
    hear(uid, isHeard) {
      members.get(uid)?.link.hear(isHeard);
    },
    want(uid, quality) {
      const [member, place] = find(uid);
      member?.link.want(place!, quality);
    },
    async measure() {
      const reports = [...members].map(async ([uid, { link }]) => [uid, await link.measure()] as const);
      return new Map(await Promise.all(reports));
    },
    on: (event, listener) => events.on(event, listener),
    close() {
      for (const uid of [...members.keys()]) remove(uid);
    },
  };
}
