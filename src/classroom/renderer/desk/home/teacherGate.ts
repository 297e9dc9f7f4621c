import type { InjectionKey } from 'vue';
import type { SettleInPage } from '../../tutor/gate';
import type SettleIn from '../../tutor/SettleIn.vue';

/**
 * Whoever wants to change courses or classes goes through it first. It ends with the person's status as a tutor, or fails
 * and shows what they can do; the home provides it to its pages.
 */
export const TEACHER_GATE: InjectionKey<InstanceType<typeof SettleIn>['startApplyEvent']> = Symbol('teacher gate');

/** Shows a page of the way to teaching, for somebody whom the service has refused. */
export const TUTOR_PAGE: InjectionKey<(page: SettleInPage) => void> = Symbol('tutor page');
