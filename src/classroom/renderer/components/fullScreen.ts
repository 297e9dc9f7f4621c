import { ref, watch, type Ref } from 'vue';

/** Nothing can be seen beside what fills the screen: whatever asks the person something takes that back first. */
export async function leaveFullScreen(): Promise<void> {
  if (!document.fullscreenElement) return;
  await document.exitFullscreen();
  // Beside what filled the screen nothing could take the focus.
  [...document.querySelectorAll<HTMLElement>('.el-dialog')].findLast((dialog) => dialog.checkVisibility())?.focus();
}

/** Lets an element fill the screen, as long as there is something to see in it. */
export function useFullScreen(element: Readonly<Ref<HTMLElement | null>>, isWorthIt: () => boolean = () => true) {
  const isFullScreen = ref(false);
  watch(isWorthIt, (isStill) => isStill || !isFullScreen.value || leaveFullScreen());

  return {
    isFullScreen,
    /** For the element's `fullscreenchange`. */
    follow: () => void (isFullScreen.value = document.fullscreenElement === element.value),
    toggle(): Promise<void> | undefined {
      if (isFullScreen.value) return leaveFullScreen();
      return isWorthIt() ? element.value!.requestFullscreen() : undefined;
    },
  };
}
