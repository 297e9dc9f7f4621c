import type { StoredFiles } from './storedFiles';

/** How the review of a plain picture for a group ends: "usual" passes it at the second question. */
export type Review = 'usual' | 'held' | 'refused';

/** What tests can make happen to the files of chats. */
export class FileControl {
  /** For the server. */
  reviewed: Review = 'usual';

  constructor(private readonly files: StoredFiles) {}

  /** The files that are here now have expired. */
  expireFiles(): void {
    this.files.expireAll();
  }

  review(end: Review): void {
    this.reviewed = end;
  }
}
