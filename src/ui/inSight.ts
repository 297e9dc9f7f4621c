import { getCurrentInstance, onActivated, onDeactivated, readonly, ref } from 'vue';

/** Whether the page is shown in which this is called. What lies outside it, such as a dialog, has to come and go with it. */
export function useInSight() {
  // A late answer may bring something into a page that is away.
  let within = getCurrentInstance();
  while (within && !within.isDeactivated) within = within.parent;
  const isInSight = ref(!within);
  onActivated(() => (isInSight.value = true));
  onDeactivated(() => (isInSight.value = false));
  return readonly(isInSight);
}
