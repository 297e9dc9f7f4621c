import { ESLint } from 'eslint';
import { expect, it } from 'vitest';

const eslint = new ESLint();

it.each([
  ['a feature from another', 'src/im/renderer/any.ts', '../../conference/common/messages'],
  ['the platform from the application', 'src/platform/runtime/renderer/any.ts', '../../../common/messages'],
  ['a page from the controller', 'src/im/renderer/any.ts', '../main/files'],
  ['common from a feature', 'src/common/any.ts', '../im/common/files'],
  ['the local service from the controller', 'service/any.ts', '@/main/version'],
  ['the launcher from a page', 'launcher/any.ts', '@/ui/ask'],
  ['the shell from the inside of a feature', 'src/renderer/any.ts', '@/im/renderer/store'],
])('the linter refuses what %s would import', async (_, filePath, module) => {
  const [result] = await eslint.lintText(`export * from '${module}';\n`, { filePath });
  expect(result?.messages.map(({ ruleId }) => ruleId)).toContain('import-x/no-restricted-paths');
});
