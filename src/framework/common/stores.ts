import type { ServiceEvent } from './events';
import { injector } from './injector';
import { getAt, setAt, type JsonObject } from './keyPath';
import { serviceKey, type Rights } from './service';
import { OWN_WINDOWS, PERSON_WINDOWS } from './windows';

/** The person's proxy choice. */
export interface ProxySettings {
  /** Host name or IP address, optionally with a scheme in front; no port. */
  address?: string;
  port?: number | string;
  /** Stored encrypted. */
  username?: string;
  /** Stored encrypted. */
  password?: string;
  proxyType?: 'useHttpProxy' | 'noUseProxy' | 'useSystemProxy';
  /** Counts alone when there is no `proxyType`. */
  enabled?: boolean;
}

/**
 * Key paths of the settings (`config.json`) and their types. A feature adds its own:
 * `declare module '@/framework/common/stores' { interface ConfigValues { 'my.feature': Settings } }`
 */
export interface ConfigValues {
  /** Code of the interface language. */
  'my.locale': string;
  /** Preset for the first start's language; nothing writes it. */
  'my.LanguageType': string;
  /** Home country, two letters. */
  'my.userCountryCode': string;
  /** The system's country when it was last stored. */
  'system.osCountryCode': string;
  'my.autoUpdate': boolean;
  'my.automaticStartup': boolean;
  /** The level goes from 0 to 1. */
  'my.beautyParams': { beautySwitch: boolean; beautyLevel: number };
  'my.proxyCont': ProxySettings;
}

/** Key paths of the state (`state.json`) and their types; extended like `ConfigValues`. */
export interface StateValues {
  /** Id of the signed-in user, encrypted. */
  'account.userAccountId': string;
  /** The last session, both fields encrypted; an empty text after signing out. */
  'account.orvane-account-session': { userId: string; sessionId: string } | '';
  /** Of the last sign-in by a person; later ones by themselves aren't told it. */
  'account.blocklist': { id: string; state: number }[];
}

export type StoreType = 'config' | 'state';

/** One change. The sender is the window that made it, null for the controller. */
export type StoreUpdate = [keyPath: string, value: unknown, senderId: number | null];

/** A store as its service: what travels between the processes. */
export interface StoreService {
  getStore(): JsonObject;
  setItem(keyPath: string, value: unknown, persist?: boolean, senderId?: number | null): void;
  readonly onMainStoreUpdated: ServiceEvent<StoreUpdate>;
}
const RIGHTS: Rights<StoreService> = {
  getStore: OWN_WINDOWS,
  setItem: PERSON_WINDOWS,
  onMainStoreUpdated: OWN_WINDOWS,
};
export const STORE_SERVICE = {
  config: serviceKey<StoreService>('config-store', RIGHTS),
  state: serviceKey<StoreService>('state-store', RIGHTS),
};

/** A store of JSON values by key path, as every process holds it. */
export abstract class Storage<Values extends object> {
  store: JsonObject = {};

  constructor(readonly type: StoreType) {}

  getItem<K extends keyof Values & string>(keyPath: K): Values[K] | undefined {
    return getAt(this.store, keyPath) as Values[K] | undefined;
  }

  /** Changes the value here and in every other process; `persist` keeps it for the next start. */
  abstract setItem<K extends keyof Values & string>(keyPath: K, value: Values[K], persist?: boolean): void;

  getStore(): JsonObject {
    return this.store;
  }

  /** Replaces everything in this process only. */
  setStore(store: JsonObject): void {
    this.store = store;
  }

  /** Keeps a copy: later changes to the caller's object are not changes of the store. */
  protected write(keyPath: string, value: unknown): void {
    setAt(this.store, keyPath, typeof value === 'object' ? JSON.parse(JSON.stringify(value)) : value);
  }
}

/** Settings say whether they are kept for the next start: forgotten, that would show only then. */
interface Settings extends Storage<ConfigValues> {
  setItem<K extends keyof ConfigValues & string>(keyPath: K, value: ConfigValues[K], persist: boolean): void;
}

/** Name and type of this process's stores in the injector. */
export const CONFIG_STORE = serviceKey<Storage<ConfigValues>>(STORE_SERVICE.config.name);
export const STATE_STORE = serviceKey<Storage<StateValues>>(STORE_SERVICE.state.name);

/** This process's settings; they can be read at once. */
export function configStore(): Settings {
  return injector.get(CONFIG_STORE) ?? missing(CONFIG_STORE.name);
}

/** This process's state; it can be read at once. */
export function stateStore(): Storage<StateValues> {
  return injector.get(STATE_STORE) ?? missing(STATE_STORE.name);
}

function missing(store: string): never {
  throw new Error(`${store} was asked for before it was loaded`);
}
