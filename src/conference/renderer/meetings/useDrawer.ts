import { reactive } from 'vue';

/** Opens a drawer. One that is there stays as it is; while it glides away, a new one takes its place. */
export function useDrawer() {
  let last = 0;
  let isLeaving = false;
  const drawer = reactive({
    /** The key of the drawer that is there, 0 without one. */
    key: 0,
    open(): void {
      if (!drawer.key || isLeaving) drawer.key = ++last;
      isLeaving = false;
    },
    leave: () => void (isLeaving = true),
    end: () => void (drawer.key = 0),
  });
  return drawer;
}
