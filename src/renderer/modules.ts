import { MAIN_EVENTS } from '@/common/messages';
import type { PageRuntime } from '@/platform/runtime/renderer';
import type { FeatureEntry, Registry } from './registry';

/** Catalogue key of what the person is told. */
export const FEATURES_FAILED = 'OV_Login_InitError';

/** The features of the client, in the order in which a window loads them. */
const FEATURES: Record<string, () => Promise<{ default: FeatureEntry }>> = {
  im: () => import('@/im/renderer'),
  imageViewer: () => import('@/im/renderer/imageViewer'),
  conference: () => import('@/conference/renderer'),
  classroom: () => import('@/classroom/renderer'),
  team: () => import('@/team/renderer'),
};

type Outcome = { loaded(): void; failed(error: Error): void; promise: Promise<void> };

function begin(): Outcome {
  const outcome = {} as Outcome;
  outcome.promise = new Promise<void>((resolve, reject) => Object.assign(outcome, { loaded: resolve, failed: reject }));
  // Whoever waits for the features hears of it.
  outcome.promise.catch(() => undefined);
  return outcome;
}

let outcome = begin();
let hasFailed = false;
let hasBegun = false;

/** Announces that a sign-in is about to start: now the features are loaded, unless they are there already. */
export function prepareFeatures(page: PageRuntime): void {
  if (hasFailed) outcome = begin();
  hasFailed = false;
  page.send(MAIN_EVENTS.BEFORE_LOGIN);
}

/** Ends once the features of this window listen to the events that concern them; fails when they can't come. */
export const featuresLoaded = (): Promise<void> => outcome.promise;

/** The controller could not load its own. */
export function featuresFailed(): void {
  hasFailed = true;
  outcome.failed(new Error(FEATURES_FAILED));
}

/** Loads every feature into this window, once; one that fails keeps the others from nothing. */
export async function loadModules(registry: Registry): Promise<void> {
  if (hasBegun) return;
  hasBegun = true;
  for (const [name, load] of Object.entries(FEATURES)) {
    registry.logger.info('auto loaded module ', name);
    try {
      const { default: entry } = await load();
      await entry(registry);
    } catch (error) {
      registry.logger.error(`The module ${name} could not be loaded.`, error);
    }
  }
  outcome.loaded();
}
