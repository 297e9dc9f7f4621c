import type { VersionStore } from '../../common/database';
import { dbInsert } from './inserts';
import { dbQuery, STALE_AFTER } from './queries';
import type { Statements } from './statements';

export const versionStore: Statements<VersionStore> = {
  setVersion: (db, name, version) => dbInsert.saveVersion(db, name, version),
  getVersion(db, name) {
    const row = dbQuery.queryVersion(db, name)[0];
    return row && Date.now() - Number(row.update_time) <= STALE_AFTER ? (row.version ?? '') : '';
  },
};
