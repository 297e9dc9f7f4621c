import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join, sep } from 'node:path';
import type { Plugin } from 'vite';

/** Serves the files of `src/static` below "static/", but for the route tables, which are part of the program. */
export function staticFiles(root: string): Plugin {
  const folder = join(root, 'src/static');
  return {
    name: 'static-files',
    applyToEnvironment: (environment) => environment.name === 'client',
    generateBundle() {
      for (const file of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
        const path = join(folder, file);
        if (file.startsWith(`rzp${sep}`) || !statSync(path).isFile()) continue;
        this.emitFile({ type: 'asset', fileName: `static/${file.replaceAll(sep, '/')}`, source: readFileSync(path) });
      }
    },
  };
}
