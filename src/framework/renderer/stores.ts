/*
 * Gives a window its own copies of the config and state stores, so that reading needs no message.
 * A change is written to the copy at once and sent to the controller with the window's id; the
 * controller's notices then pass through a `Replica`, which brings all copies into the same order.
 * The constructor subscribes to the notices before `load` fetches the record, or changes made in
 * between would be lost.
 */
import type { PageRuntime } from '@/platform/runtime/renderer/types';
import { injector } from '../common/injector';
import type { JsonObject } from '../common/keyPath';
import type { Remote } from '../common/service';
import { STORE_SERVICE, Storage, type ConfigValues, type StateValues, type StoreService, type StoreType } from '../common/stores';
import { client } from './client';
import { Replica } from './replica';

/** A window's copy of a store: read at once, changed here and in the controller, which tells the other windows. */
class StorageCopy<Values extends object> extends Storage<Values> {
  private readonly replica = new Replica<[keyPath: string, value: unknown]>((change) => this.write(...change));

  constructor(
    type: StoreType,
    private readonly id: number,
    private readonly mainService: Remote<StoreService>,
  ) {
    super(type);
    mainService.onMainStoreUpdated((keyPath, value, senderId) => {
      // The window's own id means that the controller confirms a change already written here.
      this.replica.notice([keyPath, value], senderId === id);
    });
  }

  override setItem<K extends keyof Values & string>(keyPath: K, value: Values[K], persist = false): void {
    this.replica.change([keyPath, value], this.mainService.setItem(keyPath, value, persist, this.id));
  }

  load(handed?: JsonObject): Promise<void> {
    return this.replica.load(
      async () => (await this.mainService.getStore())[0],
      (store) => this.setStore(store),
      handed,
    );
  }
}

class ConfigStore extends StorageCopy<ConfigValues> {}
class StateStore extends StorageCopy<StateValues> {}

/** Gives the window its copies of both stores; they are complete when it ends. */
export async function initRendererStorage({ windowId, handed }: PageRuntime): Promise<void> {
  const open = async (type: StoreType, Copy: typeof ConfigStore | typeof StateStore) => {
    const service = STORE_SERVICE[type];
    const copy = new Copy(type, windowId, client.getService(service));
    // Awaited before the copy is registered, so that nobody gets an empty store from the injector.
    await copy.load(handed[service.name] as JsonObject | undefined);
    injector.register(service.name, copy);
  };
  await Promise.all([open('config', ConfigStore), open('state', StateStore)]);
}
