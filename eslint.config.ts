import js from '@eslint/js';
import { createTypeScriptImportResolver } from 'eslint-import-resolver-typescript';
import { importX } from 'eslint-plugin-import-x';
import vue from 'eslint-plugin-vue';
import globals from 'globals';
import tseslint from 'typescript-eslint';
import { noLateWay } from './build/noLateWay';

const FEATURES = ['im', 'share', 'conference', 'classroom', 'team'];

/** Each folder of `src` with those that it may import beside itself. */
const MAY_IMPORT: Record<string, string[]> = {
  platform: [],
  framework: ['platform'],
  langs: ['platform', 'framework'],
  common: ['platform', 'framework', 'langs', 'static'],
  main: ['platform', 'framework', 'langs', 'common'],
  ui: ['platform', 'framework', 'langs', 'common'],
  renderer: ['platform', 'framework', 'langs', 'common', 'ui'],
  ...Object.fromEntries(FEATURES.map((name) => [name, ['platform', 'framework', 'langs', 'common', 'main', 'ui', 'renderer']])),
};

/** The files by which controller and window load the features. */
const ENTRIES: Record<string, string[]> = {
  main: [...FEATURES.map((name) => `${name}/main/index.ts`), 'im/main/imageViewer.ts'],
  renderer: [...FEATURES.map((name) => `${name}/renderer/index.ts`), 'im/renderer/imageViewer/index.ts'],
};

const layers = Object.entries(MAY_IMPORT).map(([folder, others]) => ({
  target: `src/${folder}`,
  from: 'src',
  except: [folder, ...others, ...(ENTRIES[folder] ?? [])],
  message: `${folder} may import ${others.join(', ') || 'nothing else of the application'}.`,
}));

/** Rooms inside a feature that need nothing of another. */
const rooms = [
  { target: 'src/classroom/renderer/lesson', from: 'src/classroom/renderer/desk', message: 'A lesson loads nothing of the desk.' },
  { target: 'src/classroom/renderer/desk', from: 'src/classroom/renderer/lesson', message: 'The desk loads nothing of a lesson.' },
  ...['desk', 'lesson'].map((room) => ({
    target: ['src/classroom/renderer/tutor', 'src/classroom/renderer/complaint'],
    from: `src/classroom/renderer/${room}`,
    message: 'This is for desk and lesson.',
  })),
  {
    target: 'src/platform/media/renderer/{*.ts,!(conference|liveCast)/**}',
    from: ['conference', 'liveCast'].map((user) => `src/platform/media/renderer/${user}`),
    message: 'Meetings and lessons share this, so it knows neither.',
  },
  { target: 'src/im/renderer/sns', from: 'src/im/renderer/people', message: 'The way to the server knows nobody who uses it.' },
];

/** Whatever the folder: controller and page meet by messages, and `common` runs in both. */
const processes = [
  { target: 'src/**/main/**', from: 'src/**/renderer/**', message: 'The controller never reaches a page but by messages.' },
  { target: 'src/**/renderer/**', from: 'src/**/main/**', message: 'A page never reaches the controller but by messages.' },
  { target: 'src/**/common/**', from: ['src/**/main/**', 'src/**/renderer/**'], message: 'What both processes share needs neither.' },
];

/** The local service and what starts it are programs of their own. */
const programs = [
  { target: 'src', from: 'service', message: 'The client knows only the addresses of the local service (`common/serviceAddresses.ts`).' },
  { target: ['service', 'launcher'], from: ['src/**/renderer/**', 'src/ui/**'], message: 'What runs beside the client needs nothing of a page.' },
  { target: ['service', 'launcher'], from: ['src/main/**', `src/{${FEATURES}}/main/**`], message: 'What runs beside the client needs nothing of the controller.' },
];

export default tseslint.config(
  { ignores: ['dist', '.cache', 'node_modules', 'coverage'] },
  js.configs.recommended,
  tseslint.configs.strict,
  vue.configs['flat/recommended'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: tseslint.parser } },
  },
  {
    languageOptions: { globals: { ...globals.node, ...globals.browser } },
    rules: {
      eqeqeq: 'error',
      '@typescript-eslint/no-non-null-assertion': 'off',
      '@typescript-eslint/no-dynamic-delete': 'off',
      '@typescript-eslint/no-invalid-void-type': 'off',
      'vue/multi-word-component-names': 'off',
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/html-self-closing': ['error', { html: { void: 'always', normal: 'always', component: 'always' } }],
      'vue/no-v-html': 'error',
      'vue/require-default-prop': 'off',
      'vue/no-restricted-html-elements': [
        'error',
        { element: ['RouterLink', 'router-link'], message: 'The browser would show its address: take `AppLink`.' },
      ],
    },
  },
  {
    files: ['src/**', 'service/**', 'launcher/**'],
    plugins: { 'import-x': importX },
    settings: { 'import-x/resolver-next': [createTypeScriptImportResolver({ project: 'tsconfig.base.json' })] },
    rules: { 'import-x/no-restricted-paths': ['error', { zones: [...layers, ...rooms, ...processes, ...programs] }] },
  },
  {
    files: ['src/**/{renderer,ui}/**'],
    ignores: ['**/*.test.ts'],
    plugins: { orvane: { rules: { 'no-late-way': noLateWay } } },
    rules: { 'orvane/no-late-way': 'error' },
  },
  {
    // A test may run both sides.
    files: ['{src,service}/**/*.test.ts', 'src/**/testing.ts'],
    rules: { 'import-x/no-restricted-paths': ['error', { zones: layers }] },
  },
);
