import { ref, watch, type Ref } from 'vue';

/** What lies beside an element that fills the screen can neither be seen nor have the focus: a question takes the screen back. */
export async function leaveFullScreen(): Promise<void> {
  if (!document.fullscreenElement) return;
  await document.exitFullscreen();
  [...document.querySelectorAll<HTMLElement>('.el-dialog')].findLast((dialog) => dialog.checkVisibility())?.focus();
}

/** Lets an element fill the screen, as long as there is something to see in it. */
export function useFullScreen(element: Readonly<Ref<HTMLElement | null>>, isWorthIt: () => boolean = () => true) {
  const isFullScreen = ref(false);
  watch(isWorthIt, (isStill) => isStill || !isFullScreen.value || document.exitFullscreen());

  return {
    isFullScreen,
    /** For the element's `fullscreenchange`. */
    follow: () => void (isFullScreen.value = document.fullscreenElement === element.value),
    toggle(): Promise<void> | undefined {
      if (isFullScreen.value) return document.exitFullscreen();
      return isWorthIt() ? element.value!.requestFullscreen() : undefined;
    },
  };
}
