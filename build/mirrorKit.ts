import postcssRTLCSS from 'postcss-rtlcss';
import type { Plugin } from 'postcss';

/**
 * Gives the UI kit's stylesheets, which know only left and right, a mirrored form for pages with `dir="rtl"`. The
 * prefixes weigh nothing, so the application's own styles go on winning in both directions. The kit's stylesheets
 * have to be imported by a script: one that is pulled into another stylesheet isn't recognised.
 */
export function mirrorKit(): Plugin {
  const page = (direction: string) => `:where(html${direction})`;
  const mirror = postcssRTLCSS({
    ltrPrefix: page(':not([dir="rtl"])'),
    rtlPrefix: page('[dir="rtl"]'),
    bothPrefix: page(''),
  }) as Plugin;
  return {
    postcssPlugin: 'mirror-kit',
    prepare: (result) => (result.opts.from?.includes('/element-plus/') ? mirror : {}),
  };
}
