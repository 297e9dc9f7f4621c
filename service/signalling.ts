type Receive = (from: string, signal: string) => void;

/**
 * Passes on, unread, what pages tell each other to connect their pictures and sound. Each has a uid in its group; signals
 * never leave the group. Those for a page that isn't connected are lost.
 */
export class Signalling {
  readonly #groups = new Map<string, Map<string, Receive>>();

  /** What comes back ends the connection. A newer one of the same uid takes its place. */
  connect(group: string, uid: string, receive: Receive): () => void {
    const pages = this.#groups.get(group) ?? new Map<string, Receive>();
    this.#groups.set(group, pages.set(uid, receive));
    return () => {
      if (pages.get(uid) === receive) pages.delete(uid);
      if (!pages.size && this.#groups.get(group) === pages) this.#groups.delete(group);
    };
  }

  pass(group: string, from: string, to: string, signal: string): void {
    this.#groups.get(group)?.get(to)?.(from, signal);
  }
}
