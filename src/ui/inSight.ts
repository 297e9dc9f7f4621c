import { onActivated, onDeactivated, readonly, ref } from 'vue';

/** Whether the page is shown in which this is called. What lies outside it, such as a dialog, has to come and go with it. */
export function useInSight() {
  const isInSight = ref(true);
  onActivated(() => (isInSight.value = true));
  onDeactivated(() => (isInSight.value = false));
  return readonly(isInSight);
}
