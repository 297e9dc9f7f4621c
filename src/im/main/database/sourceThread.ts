import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import { build } from 'vite';

/** For tests and benchmarks, which run without a built program: starts the database thread from its source. */
export async function sourceThread(): Promise<() => Worker> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    build: {
      ssr: fileURLToPath(new URL('./worker.ts', import.meta.url)),
      write: false,
      rolldownOptions: { output: { format: 'cjs' } },
    },
  });
  const output = 'output' in built ? built.output : [];
  const code = output.map((part) => (part.type === 'chunk' ? part.code : '')).join('');
  return () => new Worker(code, { eval: true });
}
