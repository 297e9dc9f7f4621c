import { randomUUID } from 'node:crypto';
import type { Dispose, HandlerOptions, Runtime, Surface as Known } from '@/platform/runtime/main/types';
import { CAPTURED, LIST_SURFACES, OFFER_WINDOW, type Surface, type SurfaceKind } from '../common/screens';

/** Where pages find the small pictures. */
const PICTURES = '/-/screens/';

/** Lets these windows' pages capture screens and windows (`openScreen`). */
export function serveScreens({ messages, screens, server }: Pick<Runtime, 'messages' | 'screens' | 'server'>, windows: HandlerOptions): void {
  const listed: Record<SurfaceKind, Map<string, Known>> = { screen: new Map(), window: new Map() };
  let endOffer: Dispose | undefined;

  server.mount(server.host, PICTURES, async (_request, response, name) => {
    const surface = listed.screen.get(name) ?? listed.window.get(name);
    const picture = surface && (await screens.takePicture(surface));
    if (picture) response.writeHead(200, { 'content-type': 'image/bmp', 'cache-control': 'no-store' }).end(picture);
    else response.writeHead(404).end();
  });

  messages.answer(
    LIST_SURFACES,
    async (_page, kind) => {
      const found = kind === 'window' ? await screens.listWindows() : await screens.listDisplays();
      const pictures = new Map(found.map((surface) => [randomUUID() as string, surface]));
      listed[kind === 'window' ? 'window' : 'screen'] = pictures;
      return [...pictures].map(([name, { scale, ...surface }]): Surface => ({ ...surface, imageUrl: PICTURES + name, dpi: 100 * scale }));
    },
    windows,
  );
  messages.answer(
    OFFER_WINDOW,
    async (_page, id) => {
      endOffer?.();
      endOffer = await screens.offerWindow(id);
      return endOffer !== undefined;
    },
    windows,
  );
  messages.on(CAPTURED, () => endOffer?.(), windows);
}
