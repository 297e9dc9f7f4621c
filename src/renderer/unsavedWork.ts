import { onScopeDispose, watch } from 'vue';
import { UNSAVED_WORK } from '@/common/unsavedWork';
import { stateStore } from '@/framework/renderer';

interface Keeper {
  isUnsaved(): boolean;
  mayGo(): Promise<boolean>;
}

const keepers = new Set<Keeper>();

/**
 * For whoever keeps work that isn't saved. Before the person signs out or ends the application, `mayGo` saves it or asks them;
 * false where they stay.
 */
export function useUnsavedWork(isUnsaved: () => boolean, mayGo: () => Promise<boolean>): void {
  const keeper = { isUnsaved, mayGo };
  const tell = () => stateStore().setItem(UNSAVED_WORK, [...keepers].some((each) => each.isUnsaved()));
  keepers.add(keeper);
  watch(isUnsaved, tell, { immediate: true });
  onScopeDispose(() => {
    keepers.delete(keeper);
    tell();
  });
}

async function askAll(): Promise<boolean> {
  for (const keeper of keepers) if (keeper.isUnsaved() && !(await keeper.mayGo())) return false;
  return true;
}

let answer: Promise<boolean> | undefined;

/** Whether the person can go: nothing is lost by that, or they give it up. However often they want to, they are asked once. */
export function mayLoseWork(): Promise<boolean> {
  answer ??= askAll().finally(() => (answer = undefined));
  return answer;
}
