import { EventEmitter } from 'eventemitter3';
import { onScopeDispose } from 'vue';

/**
 * What the parts of desk and lesson tell each other inside one window. Who raises an event adds it:
 * `declare module '…/server/eventBus' { interface ClassroomEvents { 'my-event': [text: string] } }`
 */
export interface ClassroomEvents {
  /** The person can't reach the class or course any more. */
  'class-infor-not-exist': [];
}

export const classroomEventBus = new EventEmitter<ClassroomEvents>();

/** Hears an event for as long as the component that calls this is there. */
export function onClassroomEvent<E extends keyof ClassroomEvents>(
  event: E,
  listener: EventEmitter.EventListener<ClassroomEvents, E>,
): void {
  classroomEventBus.on(event, listener);
  onScopeDispose(() => classroomEventBus.off(event, listener));
}
