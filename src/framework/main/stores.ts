import { attach, eventBus, type ServiceEvent } from '../common/events';
import { injector } from '../common/injector';
import { isObject, setAt, type JsonObject } from '../common/keyPath';
import {
  CONFIG_STORE,
  STATE_STORE,
  Storage,
  STORE_SERVICE,
  type ConfigValues,
  type StateValues,
  type StoreType,
  type StoreUpdate,
} from '../common/stores';
import type { FileHandler } from './files';
import { server } from './server';

declare module '../common/events' {
  interface BusEvents {
    'main-update-config': StoreUpdate;
    'main-update-state': StoreUpdate;
  }
}

/** The master of a store: holds its file and tells every window of each change. */
class MainStorage<Values extends object> extends Storage<Values> {
  readonly onMainStoreUpdated: ServiceEvent<StoreUpdate>;

  constructor(
    type: StoreType,
    private readonly fileHandler: FileHandler,
    defaults: Partial<Values> = {},
  ) {
    super(type);
    const presets: JsonObject = {};
    for (const [keyPath, preset] of Object.entries(defaults)) setAt(presets, keyPath, preset);
    this.store = withDefaults(fileHandler.getFileItem(type) || {}, presets);
    this.onMainStoreUpdated = attach(eventBus, `main-update-${type}`);
  }

  override setItem<K extends keyof Values & string>(
    keyPath: K,
    value: Values[K],
    persist = false,
    senderId: number | null = null,
  ): void {
    this.write(keyPath, value);
    if (persist) this.fileHandler.setFileItem(this.type, keyPath, value);
    eventBus.emit(`main-update-${this.type}`, keyPath, value, senderId);
  }
}

/** The person's settings. */
export class ConfigStore extends MainStorage<ConfigValues> {
  constructor(fileHandler: FileHandler) {
    super('config', fileHandler, { 'my.autoUpdate': true, 'my.beautyParams': { beautySwitch: true, beautyLevel: 0.25 } });
  }
}

/** What the application remembers of sign-in, servers and updates. */
export class StateStore extends MainStorage<StateValues> {
  constructor(fileHandler: FileHandler) {
    super('state', fileHandler);
  }
}

/** Loads both stores and offers them to the windows. */
export function openStores(fileHandler: FileHandler): void {
  const config = new ConfigStore(fileHandler);
  server.registerService(STORE_SERVICE.config, config);
  injector.register(CONFIG_STORE, config);

  const state = new StateStore(fileHandler);
  server.registerService(STORE_SERVICE.state, state);
  injector.register(STATE_STORE, state);
}

/** Fills in what the values lack, field by field; the defaults become part of the result. */
function withDefaults(values: JsonObject, defaults: JsonObject): JsonObject {
  for (const [name, preset] of Object.entries(defaults)) {
    const value = values[name];
    if (value === undefined) values[name] = preset;
    else if (isObject(value) && isObject(preset)) withDefaults(value, preset);
  }
  return values;
}
