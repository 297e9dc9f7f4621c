import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Plugin } from 'vite';

const SET = 'node_modules/@phosphor-icons/core/assets';
/** What points along the line, and so the other way where that runs to the left (`--ov-pointing`). */
const POINTING = /^(arrow|caret)-(double-)?(left|right)|^sign-out|^megaphone/;

/**
 * One sprite from every `icons.json` below `src`: the name that the application uses → the picture of the open icon set
 * ("chat-circle", "chat-circle-fill", …). Those of `src/ui` have one of their own too: the first page needs no others, and
 * whoever shows one icon reads its whole sprite. The files' names change with their content: a browser that had to ask for
 * the file again would also parse it again, for each new part of a page. Pages know the names as `__SPRITES__`.
 */
export function iconSprite(root: string): Plugin {
  const files = readdirSync(join(root, 'src'), { recursive: true, encoding: 'utf8' });
  const ui = join('ui', 'icons.json');
  const all = sprite(root, files.filter((file) => basename(file) === 'icons.json'));
  const ofUi = sprite(root, [ui]);
  const names = { all: `icons-${hash(all)}.svg`, ui: `ui-icons-${hash(ofUi)}.svg` };
  return {
    name: 'icon-sprite',
    config: () => ({ define: { __SPRITES__: JSON.stringify(names) } }),
    applyToEnvironment: (environment) => environment.name === 'client',
    generateBundle() {
      const emit = (fileName: string, source: string) => this.emitFile({ type: 'asset', fileName, source });
      emit(names.all, all);
      emit(names.ui, ofUi);
      emit('static/crash/icons.svg', sprite(root, [ui, join('renderer', 'crash', 'icons.json')]));
    },
  };
}

const hash = (text: string) => createHash('sha256').update(text).digest('base64url').slice(0, 8);

function sprite(root: string, lists: readonly string[]): string {
  const symbols = new Map<string, string>();
  for (const list of lists) {
    const names = JSON.parse(readFileSync(join(root, 'src', list), 'utf8')) as Record<string, string>;
    for (const [name, picture] of Object.entries(names)) symbols.set(name, symbol(root, name, picture));
  }
  return `<svg xmlns="http://www.w3.org/2000/svg">${[...symbols.values()].join('')}</svg>`;
}

function symbol(root: string, name: string, picture: string): string {
  const weight = /-(fill|bold|light|thin|duotone)$/.exec(picture)?.[1] ?? 'regular';
  const svg = readFileSync(join(root, SET, weight, `${basename(picture)}.svg`), 'utf8');
  const turn = POINTING.test(picture) ? ' style="transform: var(--ov-pointing); transform-origin: 128px"' : '';
  return svg
    .replace(/^<svg[^>]*viewBox="([^"]+)"[^>]*>/, `<symbol id="${name}" viewBox="$1"><g${turn}>`)
    .replace('</svg>', '</g></symbol>');
}
