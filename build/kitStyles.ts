import type { Plugin } from 'vite';

const PARTS = /^import \{([^}]*)\} from ["']element-plus["'];?/gm;

/** Whoever imports parts of the UI kit gets their styles with them. */
export function kitStyles(): Plugin {
  const styleOf = (part: string) => part.replaceAll(/\B[A-Z]/g, '-$&').toLowerCase();
  return {
    name: 'kit-styles',
    // Types have gone by then.
    enforce: 'post',
    transform: {
      filter: { code: 'element-plus' },
      handler: (code) =>
        code.replaceAll(PARTS, (statement, names: string) => {
          const parts = [...names.matchAll(/\bEl(\w+)/g)].map(([, part]) => styleOf(part!));
          return [statement, ...parts.map((part) => `import 'element-plus/es/components/${part}/style/css';`)].join(' ');
        }),
    },
  };
}
