import { createApp, h } from 'vue';
import { connect } from '@/platform/runtime/renderer';
import { RESULT } from '../messages';

/** Switched on for these pages. */
declare const gc: () => void;
declare const performance: Performance & { memory: { usedJSHeapSize: number } };

/** Opens as the client's pages do, shows a text and tells when it stood there and how many megabytes of objects there are. */
export async function showPage(prepare: () => unknown): Promise<void> {
  const page = await connect();
  const text = await prepare();
  createApp(() => h('p', String(text))).mount('#app');
  const time = performance.now();
  // Whatever the start has left behind isn't the page's any more.
  await new Promise((resolve) => setTimeout(resolve, 200));
  gc();
  page.send(RESULT, { time, heap: performance.memory.usedJSHeapSize / 2 ** 20 });
}
