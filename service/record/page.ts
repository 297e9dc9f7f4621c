/** Which part of a list a client asks for: what changed after `since`, from the entry at `from` on. */
export interface PageRequest {
  since?: number;
  from?: number;
  limit?: number;
}

/**
 * One page of a list's changes. The version belongs to the first page: a client keeps it until it has all pages, and
 * what changes meanwhile comes again with the next request.
 */
export interface Page<Entry> {
  version: number;
  /** Entries of all pages together. */
  total: number;
  entries: Entry[];
}

export const PAGE_SIZE = 100;
