import { onScopeDispose, watch } from 'vue';
import { UNSAVED_WORK } from '@/common/unsavedWork';
import { stateStore } from '@/framework/renderer';

let ask: (() => Promise<boolean>) | undefined;

/** For whoever keeps work that isn't saved: `mayGo` asks the person before they sign out or end the application. */
export function useUnsavedWork(isUnsaved: () => boolean, mayGo: () => Promise<boolean>): void {
  const tell = (isThere: boolean) => stateStore().setItem(UNSAVED_WORK, isThere);
  ask = mayGo;
  watch(isUnsaved, tell, { immediate: true });
  onScopeDispose(() => {
    ask = undefined;
    tell(false);
  });
}

let answer: Promise<boolean> | undefined;

/** Whether the person can go: nothing is lost by that, or they give it up. However often they want to, they are asked once. */
export function mayLoseWork(): Promise<boolean> {
  const isLost = stateStore().getItem(UNSAVED_WORK) && ask;
  answer ??= Promise.resolve(!isLost || isLost()).finally(() => (answer = undefined));
  return answer;
}
