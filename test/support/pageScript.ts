import { join } from 'node:path';
import { build, type Rolldown } from 'vite';

/** A script for pages, made of a file beside this one. What that exports is in the page under the name. */
export async function pageScript(file: string, name: string): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': join(import.meta.dirname, '../../src') } },
    build: { write: false, lib: { entry: join(import.meta.dirname, file), name, formats: ['iife'] } },
  });
  const [bundle] = built as Rolldown.RolldownOutput[];
  return bundle!.output[0].code;
}
