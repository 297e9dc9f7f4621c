import { computed, ref } from 'vue';

/** Milliseconds. A timer for midnight would rest while the computer sleeps. */
const LOOK = 5_000;

const midnight = () => new Date().setHours(0, 0, 0, 0);
const start = ref(midnight());
setInterval(() => (start.value = midnight()), LOOK);

/** The beginning of the day that it is now. Whoever words a time by it reads this, and words it anew on the next day. */
export const today = computed(() => new Date(start.value));
