import type { Router } from 'vue-router';
import type { MessageDatabase } from '../../common/database';
import type { SnsParts } from '../sns/client';
import type { ImsnsStore } from '../store';

/** What people and groups work with. Nothing of it is used before `login`. */
export interface SocialParts extends SnsParts {
  store: ImsnsStore;
  /** As `messageDatabase` gives it. */
  database: MessageDatabase;
  router: Pick<Router, 'beforeEach' | 'currentRoute' | 'push'>;
}
