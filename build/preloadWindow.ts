import type { Plugin } from 'vite';

/**
 * Has the browser compile the whole file when it comes, on another thread, and keep that for the next start. Else every
 * function waits until it is called the first time.
 */
const HINT = '//# allFunctionsCalledOnLoad\n';

/**
 * Lets the browser fetch what a page's entry imports at run time together with the entry itself, and not only once
 * that has run.
 */
export function preloadWindow(): Plugin {
  return {
    name: 'preload-window',
    transformIndexHtml: {
      order: 'post',
      handler(_html, { chunk: entry, bundle = {} }) {
        const chunkOf = (file: string) => {
          const chunk = bundle[file];
          return chunk?.type === 'chunk' ? chunk : undefined;
        };
        /** The files, each behind what it imports: so their styles win over those that they build on. */
        const withImports = (files: readonly string[], seen = new Set<string>()): string[] =>
          files.flatMap((file) =>
            seen.has(file) ? [] : [...withImports(chunkOf(file)?.imports ?? [], seen.add(file)), file],
          );
        const atOnce = withImports(entry ? [entry.fileName] : []);
        const later = withImports(atOnce.flatMap((file) => chunkOf(file)?.dynamicImports ?? []));
        for (const chunk of [...atOnce, ...later].map(chunkOf)) if (chunk && !chunk.code.startsWith(HINT)) chunk.code = HINT + chunk.code;
        const styles = new Set(later.flatMap((file) => [...(chunkOf(file)?.viteMetadata?.importedCss ?? [])]));
        const link = (rel: string) => (file: string) => ({
          tag: 'link',
          attrs: { rel, crossorigin: true, href: `./${file}` },
          injectTo: 'head' as const,
        });
        return [
          ...later.filter((file) => !atOnce.includes(file)).map(link('modulepreload')),
          ...[...styles].map(link('stylesheet')),
        ];
      },
    },
  };
}
