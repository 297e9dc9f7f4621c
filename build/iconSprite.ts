import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Plugin } from 'vite';

const SET = 'node_modules/@phosphor-icons/core/assets';
/** What points along the line, and so the other way where that runs to the left (`--ov-pointing`). */
const POINTING = /^(arrow|caret)-(double-)?(left|right)|^sign-out|^megaphone/;

/**
 * One sprite, `icons.svg`, from every `icons.json` below `src`: the name that the application uses → the picture of
 * the open icon set ("chat-circle", "chat-circle-fill", …).
 */
export function iconSprite(root: string): Plugin {
  return {
    name: 'icon-sprite',
    applyToEnvironment: (environment) => environment.name === 'client',
    generateBundle() {
      const symbols = new Map<string, string>();
      for (const file of readdirSync(join(root, 'src'), { recursive: true, encoding: 'utf8' })) {
        if (basename(file) !== 'icons.json') continue;
        const names = JSON.parse(readFileSync(join(root, 'src', file), 'utf8')) as Record<string, string>;
        for (const [name, picture] of Object.entries(names)) symbols.set(name, symbol(root, name, picture));
      }
      this.emitFile({
        type: 'asset',
        fileName: 'icons.svg',
        source: `<svg xmlns="http://www.w3.org/2000/svg">${[...symbols.values()].join('')}</svg>`,
      });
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
