import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import vue from '@vitejs/plugin-vue';

export default defineConfig({
  plugins: [vue()],
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  test: {
    silent: 'passed-only',
    setupFiles: './test/support/patience.ts',
    // The service's pages look as they do for people.
    css: { include: [/service\/pages\//] },
    reporters: ['default', './test/support/secondTries.ts'],
    server: {
      deps: {
        // Node can't import the kit's style sheets.
        inline: [/element-plus\/(es\/components\/[^/]+\/style|theme-chalk)\//],
        // Scenarios run the built service as it is.
        external: [/\/service\/index\.js$/],
      },
    },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'service/**/*.test.ts'],
          // Machines may be busy; only what never comes fails.
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'scenarios',
          runner: './test/support/runner.ts',
          // One hiccup of a machine refuses nobody's work; it is told all the same.
          retry: process.env.CI ? 1 : 0,
          include: ['test/**/*.test.ts'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          // Each runs clients of its own; they come after the quick tests.
          maxWorkers: 3,
          sequence: { groupOrder: 1 },
        },
      },
      // By hand: `LOOK=de_DE,fr_FR npx vitest run --project look` puts pictures of the pages into `look`, LOOK=readme makes the README's.
      ...(process.env.LOOK ? [{ extends: true as const, test: { name: 'look', include: [`test/look/${process.env.LOOK === 'readme' ? 'readme' : 'pages'}.look.ts`] } }] : []),
    ],
  },
});
