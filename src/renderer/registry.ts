import type { Pinia } from 'pinia';
import { shallowReactive, type InjectionKey } from 'vue';
import type { Router } from 'vue-router';
import type { EventBus } from '@/framework/common/events';
import type { Injector } from '@/framework/common/injector';
import type { Logger } from '@/framework/common/logger';
import type { i18n } from '@/langs';

interface TabOptions {
  /** Higher weights come first. */
  weight?: number;
  /** Counts what waits behind the tab. */
  badge?: () => number;
  /** Minors don't see it. */
  isForAdults?: boolean;
}

/** One tab of the left menu. */
export interface MenuTab extends TabOptions {
  /** Catalogue key of the label. */
  name: string;
  /** The route that the tab opens. */
  uri: string;
  /** Icon of the sprite; the selected tab shows the one named with "-act" appended. */
  icon: string;
  weight: number;
}

/** What every feature receives when a window loads it. Frozen before the first feature sees it; the tabs go on growing. */
export interface Registry {
  readonly tabs: readonly MenuTab[];
  registerTab(name: string, uri: string, icon: string, options?: TabOptions): void;
  readonly router: Router;
  readonly store: Pinia;
  readonly logger: Logger;
  readonly injector: Injector;
  readonly eventBus: EventBus;
  readonly i18n: typeof i18n;
}

/** The window's registry, for the components of the shell. */
export const REGISTRY: InjectionKey<Registry> = Symbol('registry');

/** A feature's entry in a window: adds its routes, tabs and handlers. */
export type FeatureEntry = (registry: Registry) => void | Promise<void>;

export function createRegistry(parts: Omit<Registry, 'tabs' | 'registerTab'>): Registry {
  const tabs = shallowReactive<MenuTab[]>([]);
  return Object.freeze({
    ...parts,
    tabs,
    registerTab(name: string, uri: string, icon: string, options: TabOptions = {}) {
      tabs.push({ name, uri, icon, weight: 999, ...options });
    },
  });
}
