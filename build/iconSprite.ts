import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Plugin } from 'vite';

const SET = 'node_modules/@phosphor-icons/core/assets';
/** What points along the line, and so the other way where that runs to the left (`--ov-pointing`). */
const POINTING = /^(arrow|caret)-(double-)?(left|right)|^sign-out|^megaphone/;

/**
 * One sprite, `icons.svg`, from every `icons.json` below `src`: the name that the application uses → the picture of
 * the open icon set ("chat-circle", "chat-circle-fill", …). Those of `src/ui` are in `ui-icons.svg` too: the first page
 * needs no others, and whoever shows one icon reads its whole sprite.
 */
export function iconSprite(root: string): Plugin {
  return {
    name: 'icon-sprite',
    applyToEnvironment: (environment) => environment.name === 'client',
    generateBundle() {
      const files = readdirSync(join(root, 'src'), { recursive: true, encoding: 'utf8' });
      const emit = (fileName: string, lists: readonly string[]) => {
        const symbols = new Map<string, string>();
        for (const list of lists) {
          const names = JSON.parse(readFileSync(join(root, 'src', list), 'utf8')) as Record<string, string>;
          for (const [name, picture] of Object.entries(names)) symbols.set(name, symbol(root, name, picture));
        }
        const source = `<svg xmlns="http://www.w3.org/2000/svg">${[...symbols.values()].join('')}</svg>`;
        this.emitFile({ type: 'asset', fileName, source });
      };
      emit('icons.svg', files.filter((file) => basename(file) === 'icons.json'));
      emit('ui-icons.svg', [join('ui', 'icons.json')]);
    },
  };
}

function symbol(root: string, name: string, picture: string): string {
  const weight = /-(fill|bold|light|thin|duotone)$/.exec(picture)?.[1] ?? 'regular';
  const svg = readFileSync(join(root, SET, weight, `${basename(picture)}.svg`), 'utf8');
  const turn = POINTING.test(picture) ? ' style="transform: var(--ov-pointing); transform-origin: 128px"' : '';
  return svg
    .replace(/^<svg[^>]*viewBox="([^"]+)"[^>]*>/, `<symbol id="${name}" viewBox="$1"><g${turn}>`)
    .replace('</svg>', '</g></symbol>');
}
