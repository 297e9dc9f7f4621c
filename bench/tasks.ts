import type { Page } from 'puppeteer-core';

interface TraceEvent {
  name: string;
  ph: string;
  pid: number;
  tid: number;
  /** Microseconds in which the thread had a processor; the machine's other work doesn't count. */
  tdur?: number;
  args: { name?: string };
}

/** Milliseconds of the longest task on the thread of the page while the work was done. */
export async function longestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  await page.tracing.start({ categories: ['toplevel', 'disabled-by-default-devtools.timeline'] });
  await work();
  const trace = new TextDecoder().decode(await page.tracing.stop());
  const { traceEvents } = JSON.parse(trace) as { traceEvents: TraceEvent[] };
  const threads = traceEvents.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  const tasks = threads.map(({ pid, tid }) =>
    traceEvents
      .filter((event) => event.pid === pid && event.tid === tid && event.ph === 'X' && event.name.endsWith('RunTask'))
      .map(({ tdur = 0 }) => tdur),
  );
  // Frames of other hosts have processes of their own, which have less to do.
  const busiest = tasks.toSorted((a, b) => b.length - a.length)[0]!;
  return busiest.reduce((longest, duration) => Math.max(longest, duration), 0) / 1000;
}
