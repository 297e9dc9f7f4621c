import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vite';
import vue from '@vitejs/plugin-vue';
import { iconSprite } from './build/iconSprite.ts';
import { kitStyles } from './build/kitStyles.ts';
import { mirrorKit } from './build/mirrorKit.ts';
import { openSourceNotice } from './build/openSourceNotice.ts';
import { preloadWindow } from './build/preloadWindow.ts';
import { staticFiles } from './build/staticFiles.ts';
import { environmentConfig } from './src/main/environment/index.ts';

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url));

/** The UI kit and what it stands on; each language of it is a file of its own. */
const KIT = /node_modules.(@?vue|pinia|@?element-plus|async-validator|dayjs)(?!.*locale.lang)/;
const kitParts = (names: string) => new RegExp(`element-plus.(es.components|theme-chalk).(el-)?(${names})`);
/** Large, and for a few dialogs only. */
const PICKERS = new RegExp(`dayjs|${kitParts('date-|time-').source}`);
/** What the first page doesn't have. */
const CONTROLS = new RegExp(
  `async-validator|${kitParts('tab|dropdown|checkbox|radio|drawer|switch|roving|collection|form.index|form.src.form|form-item|form.css').source}`,
);

/**
 * A window starts with few files: each costs time. What several parts of the client share is one file for each layer;
 * what only one part needs, and each language, stays by itself.
 */
const codeSplitting = {
  groups: [
    { name: 'start', tags: ['$initial' as const], priority: 3 },
    { name: 'kit', test: (id: string) => KIT.test(id) && !PICKERS.test(id) && !CONTROLS.test(id), minShareCount: 2, priority: 2 },
    { name: 'controls', test: (id: string) => KIT.test(id) && CONTROLS.test(id), minShareCount: 2, priority: 1 },
    { name: 'pickers', test: (id: string) => KIT.test(id) && PICKERS.test(id), minShareCount: 2, priority: 1 },
    {
      name: 'shell',
      test: /src.((common|framework|langs|platform(?!.(im|media|socket))|renderer(?!.components.SettingProxy)).*|ui.(?!PeoplePicker|SelectCore)\w+\.)(ts|vue)$/,
      minShareCount: 2,
      priority: 1,
    },
    // What the first page doesn't need.
    { name: 'media', test: /src.platform.(media|socket)/, minShareCount: 2 },
    { name: 'people', test: /src.ui.(PeoplePicker|SelectCore)/, minShareCount: 2 },
  ],
};

/** Real servers get a client of their own, without what only the local service and developers need. */
const { environment, reportSDKUrl } = environmentConfig(process.env.ORVANE_ENVIRONMENT || undefined);
const isForRealServers = environment !== 'dev';
if (isForRealServers && !process.env.ORVANE_DIST) {
  throw new Error('Please name a folder for this client in ORVANE_DIST, or the next `npm start` would run it.');
}

/** Where everything is built to. */
const dist = `${resolve(process.env.ORVANE_DIST || path('./dist'))}/`;

/** The build tool would tell how its own time went. */
const withoutNotes = { rollupOptions: { checks: { bundlerTimings: false } } };

/** A program for Node: one bundle, so that it starts quickly. Beside it stay the native module and what only benchmarks use. */
const program = (input: Record<string, string>, outDir: string) => ({
  consumer: 'server' as const,
  // Else the libraries bring their development halves too, and run them.
  define: { 'process.env.NODE_ENV': JSON.stringify('production'), __ENVIRONMENT__: JSON.stringify(environment) },
  resolve: { noExternal: true as const, external: ['better-sqlite3-multiple-ciphers', 'puppeteer-core'] },
  build: {
    ssr: true,
    target: 'node20',
    outDir: dist + outDir,
    emptyOutDir: true,
    minify: false,
    rollupOptions: { input, output: { entryFileNames: '[name].js' } },
  },
});

export default defineConfig({
  root: path('./src/renderer'),
  base: './',
  publicDir: false,
  resolve: {
    alias: [
      { find: '@', replacement: path('./src') },
      // What pages get anyway. Node programs, which only need its reactive values, would get its compiler too.
      { find: /^vue$/, replacement: 'vue/dist/vue.runtime.esm-bundler.js' },
    ],
  },
  plugins: [vue(), kitStyles(), iconSprite(path('.')), staticFiles(path('.')), openSourceNotice(path('.')), preloadWindow()],
  css: { postcss: { plugins: [mirrorKit()] } },
  build: withoutNotes,
  worker: withoutNotes,
  define: {
    __VUE_OPTIONS_API__: 'false',
    __VUE_I18N_LEGACY_API__: 'false',
    __VUE_I18N_FULL_INSTALL__: 'false',
    __INTLIFY_PROD_DEVTOOLS__: 'false',
    __INTLIFY_DROP_MESSAGE_COMPILER__: 'true',
  },
  builder: {
    async buildApp(builder) {
      const parts = ['client', 'toollet', 'share', 'crash', 'uninstall', 'main'];
      if (!isForRealServers) parts.push('service', 'launcher', 'bench', 'benchPages');
      for (const name of parts) await builder.build(builder.environments[name]!);
    },
  },
  environments: {
    client: {
      build: {
        outDir: `${dist}pages`,
        emptyOutDir: true,
        target: 'chrome120',
        rollupOptions: { input: { index: path('./src/renderer/index.html') }, output: { codeSplitting } },
      },
    },
    /** The two pages of a tool's window; they stand alone, so that a tool finds nothing else at its host. */
    toollet: {
      consumer: 'client',
      build: {
        outDir: `${dist}pages/static/toollet`,
        emptyOutDir: false,
        target: 'chrome120',
        rollupOptions: {
          input: {
            window: path('./src/classroom/renderer/toollet/window.ts'),
            'tool/bridge': path('./src/classroom/renderer/toollet/bridge.ts'),
          },
          output: { entryFileNames: '[name].js', chunkFileNames: 'tool/[name]-[hash].js' },
        },
      },
    },
    /** The small windows around a shared screen, which have to be there at once. */
    share: {
      consumer: 'client',
      build: {
        outDir: `${dist}pages/static/share`,
        emptyOutDir: false,
        target: 'chrome120',
        cssCodeSplit: false,
        rollupOptions: {
          input: { window: path('./src/share/renderer/window.ts') },
          output: { entryFileNames: '[name].js', assetFileNames: 'window.[ext]' },
        },
      },
    },
    /** The page that a crashed window shows; it stands alone, so that little can go wrong in it. */
    crash: {
      consumer: 'client',
      build: {
        outDir: `${dist}pages/static/crash`,
        emptyOutDir: false,
        target: 'chrome120',
        rollupOptions: {
          input: { crash: path('./src/renderer/crash/crash.ts') },
          output: { entryFileNames: '[name].js', assetFileNames: '[name].[ext]' },
        },
      },
    },
    /** Runs in any browser, and from a file. */
    uninstall: {
      consumer: 'client',
      define: { __REPORT_SDK_URL__: JSON.stringify(reportSDKUrl) },
      build: {
        outDir: `${dist}pages/static/uninstall`,
        emptyOutDir: false,
        rollupOptions: {
          input: { uninstall: path('./src/renderer/report/uninstall.ts') },
          output: { entryFileNames: '[name].js', format: 'iife' },
        },
      },
    },
    main: program(
      { main: path('./src/main/index.ts'), databaseWorker: path('./src/im/main/database/worker.ts') },
      'main',
    ),
    service: program(
      { cli: path('./service/cli.ts'), index: path('./service/index.ts'), videoMaker: path('./service/live/recordings/maker.ts') },
      'service',
    ),
    launcher: program({ launcher: path('./launcher/index.ts') }, 'launcher'),
    bench: program({ bench: path('./bench/index.ts') }, 'bench'),
    benchPages: {
      consumer: 'client',
      build: {
        outDir: `${dist}bench/pages`,
        emptyOutDir: true,
        target: 'chrome120',
        rollupOptions: {
          input: ['calls', 'plain', 'texts', 'engine', 'meeting', 'live', 'tutor', 'effects', 'share'].map((name) => path(`./bench/renderer/${name}.ts`)),
          output: { entryFileNames: '[name].js' },
        },
      },
    },
  },
});
