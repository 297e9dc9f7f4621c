import { onScopeDispose } from 'vue';
import { eventBus, type BusEvents, type Listener } from '@/framework/common/events';

/** Hears an event of the window's bus for as long as the component that calls this is there. */
export function onBusEvent<E extends keyof BusEvents>(event: E, listener: Listener<E>): void {
  eventBus.on(event, listener);
  onScopeDispose(() => eventBus.off(event, listener));
}
