import js from '@eslint/js';
import type { Linter } from 'eslint';
import vue from 'eslint-plugin-vue';
import globals from 'globals';
import tseslint from 'typescript-eslint';

const FEATURES = ['im', 'conference', 'classroom', 'team'];

/** Who may not import whom. The compiler's projects keep the two processes apart; this keeps the layers. */
function border(files: string[], forbidden: string[], message: string): Linter.Config {
  return {
    files,
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: [{ regex: `^@/(${forbidden.join('|')})(/|$)`, message }] },
      ],
    },
  };
}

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
    },
  },
  border(['src/platform/**'], ['(?!platform/).*'], 'The platform knows nothing of the application.'),
  border(['src/framework/**'], ['(?!platform/|framework/).*'], 'The framework stands on the platform alone.'),
  border(['src/langs/**'], ['common', 'main', 'renderer', ...FEATURES], 'The texts stand on framework and platform.'),
  border(['src/common/**'], ['main', 'renderer', ...FEATURES], 'Common code knows neither process nor features.'),
  border(['src/main/**'], ['renderer'], 'The controller never reaches a page.'),
  border(['src/renderer/**'], ['main'], 'A page never reaches the controller but by messages.'),
  ...FEATURES.map((feature) =>
    border(
      [`src/${feature}/**`],
      FEATURES.filter((other) => other !== feature),
      'Features meet through the registry, the event bus and the injector.',
    ),
  ),
);
