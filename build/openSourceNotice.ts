import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

interface Manifest {
  name: string;
  version: string;
  license?: string;
  author?: string | { name: string };
  dependencies?: Record<string, string>;
}

/** Only needed for building, but its pictures are part of the client. */
const PICTURES = '@phosphor-icons/core';

/** Pictures in a folder of ours, with their licence. */
const EMOJI = { folder: 'src/static/emotion', manifest: { name: 'noto-emoji', version: '2.048', license: 'Apache-2.0', author: 'Google LLC' } };

const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

const STYLE = `
  body { max-width: 760px; margin: 0 auto; padding: 24px; color: #1c2330; font: 14px/1.5 'Segoe UI', 'Noto Sans', sans-serif; }
  h1 { font-size: 20px; }
  summary { padding: 8px 0; border-top: 1px solid #dde2ea; cursor: pointer; }
  small { color: #566074; }
  pre { padding: 12px; border-radius: 8px; background: #f5f7fa; font-size: 12px; white-space: pre-wrap; }
`;

/** The notice about the open-source packages that the client is made of: their names, versions, owners and licences. */
export function openSourceNotice(root: string): Plugin {
  return {
    name: 'open-source-notice',
    applyToEnvironment: (environment) => environment.name === 'client',
    generateBundle() {
      const entries = packagesOf(root).map(({ manifest: { name, version, license = '', author }, texts }) => {
        // Licences begin other lines with the word, too.
        const notice = texts.match(/^\W*Copyright +(?:\([cC]\)|©|\d|[A-Z]).*$/m)?.[0];
        const owner = notice ?? (typeof author === 'object' ? author.name : (author ?? ''));
        const title = `<b>${escape(name)}</b> ${escape(version)} <small>${escape(license)}<br>${escape(owner.trim())}</small>`;
        return `<details><summary>${title}</summary><pre>${escape(texts.trim())}</pre></details>`;
      });
      this.emitFile({
        type: 'asset',
        fileName: 'static/open_source/open_source.html',
        source: `<!doctype html><html lang="en"><meta charset="utf-8"><title>Open Source Licenses</title>
<style>${STYLE}</style><h1>Open Source Licenses</h1>${entries.join('\n')}</html>`,
      });
    },
  };
}

/** Every package that the client needs to run, each once, by name. */
function packagesOf(root: string) {
  const found = new Map<string, { manifest: Manifest; texts: string }>();
  const read = (folder: string) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as Manifest;
  const visit = (name: string, from: string) => {
    const folder = [join(from, 'node_modules', name), join(root, 'node_modules', name)].find((each) => existsSync(each));
    // Optional packages of other systems are not installed here.
    if (!folder || found.has(folder)) return;
    const manifest = read(folder);
    const files = readdirSync(folder).filter((file) => /^(licen[cs]e|copying|notice)/i.test(file));
    found.set(folder, { manifest, texts: files.map((file) => readFileSync(join(folder, file), 'utf8')).join('\n\n') });
    for (const dependency of Object.keys(manifest.dependencies ?? {})) visit(dependency, folder);
  };
  for (const name of [...Object.keys(read(root).dependencies ?? {}), PICTURES]) visit(name, root);
  found.set(EMOJI.folder, { manifest: EMOJI.manifest, texts: readFileSync(join(root, EMOJI.folder, 'LICENSE'), 'utf8') });
  return [...found.values()].sort((a, b) => a.manifest.name.localeCompare(b.manifest.name));
}
