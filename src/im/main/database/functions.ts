import { dbDelete } from './deletes';
import { dbInsert } from './inserts';
import type { Functions } from './protocol';
import { dbQuery } from './queries';
import type { Statements } from './statements';
import { dbUpdate } from './updates';
import { versionStore } from './versions';

/** All that can be asked of an open database, by name. */
export const functions: Statements<Functions> = { ...dbInsert, ...dbDelete, ...dbQuery, ...dbUpdate, ...versionStore };
