import { computed, readonly, ref } from 'vue';

/** Milliseconds. A timer for a certain moment would rest while the computer sleeps. */
const LOOK = 5_000;

const time = ref(Date.now());
setInterval(() => (time.value = Date.now()), LOOK);

/** The time, to within some seconds, for what changes with it while a page is open. */
export const now = readonly(time);

const midnight = computed(() => new Date(time.value).setHours(0, 0, 0, 0));
/** The beginning of the day that it is now. Whoever words a time by it reads this, and words it anew on the next day. */
export const today = computed(() => new Date(midnight.value));
