import { MAIN_EVENTS } from '@/common/messages';
import { WINDOW_KIND } from '@/framework/common/windows';
import { scopedLogger } from '@/framework/main';
import type { MainModule } from '@/main/application';
import { openFeatureWindow } from '@/main/featureWindow';
import { relay } from '@/main/relay';
import type { AppWindow, Bounds } from '@/platform/runtime/main';
import { IMAGE_VIEWER_MAIN_EVENTS, IMAGE_VIEWER_RELAYS, type ImageViewerData } from '../common/imageViewer';

const logger = scopedLogger('im-main-index');

const SMALL = { width: 729, height: 487 };

/** Where the window lies, and its limits, on this screen. */
export function placesOn({ x: left, y: top, width, height }: Bounds) {
  const part = (share: number) => ({ width: Math.floor(share * width), height: Math.floor(share * height) });
  const [least, most] = [part(0.2), part(0.8)];
  return {
    large: { x: left + Math.floor(0.1 * width), y: top + Math.floor(0.1 * height), ...most },
    small: { x: left + Math.trunc((width - SMALL.width) / 2), y: top + Math.trunc((height - SMALL.height) / 2), ...SMALL },
    limits: { minWidth: least.width, minHeight: least.height, maxWidth: most.width, maxHeight: most.height },
  };
}

/** The window in which a person looks through the pictures of a chat. Its page shows it once it has a picture. */
const start: MainModule = (app) => {
  const { messages } = app.runtime;
  let isOpen = false;
  /** There once the browser has opened it. */
  let viewer: AppWindow | undefined;
  let pictures: ImageViewerData;
  let places = placesOn({ x: 0, y: 0, width: 0, height: 0 });

  messages.on(IMAGE_VIEWER_MAIN_EVENTS.OPEN, async ({ window }, given) => {
    const { x, y } = await window.findScreen();
    pictures = given;
    places = placesOn({ ...given, x, y });
    if (isOpen) {
      viewer?.limitSize(places.limits);
      viewer?.page.send(IMAGE_VIEWER_RELAYS.PICTURES, pictures);
      return;
    }
    isOpen = true;
    viewer = await openFeatureWindow(app, {
      kind: WINDOW_KIND.IMAGE_VIEWER,
      route: '/im/showImage',
      ...places.large,
      ...places.limits,
      handed: () => ({ pictures }),
      logger,
      ended: () => {
        isOpen = false;
        viewer = undefined;
      },
    });
  });
  messages.on(IMAGE_VIEWER_MAIN_EVENTS.SHOW, ({ window }) => {
    // The desktop brings a hidden window back to where it was.
    if (window.isMinimised) window.once('restore', () => window.setBounds(places.large));
    else window.setBounds(places.large);
    window.show();
  });
  // The close button keeps the page for the next pictures.
  messages.on(MAIN_EVENTS.CLOSE, ({ window }) => window.hide(), { from: [WINDOW_KIND.IMAGE_VIEWER] });
  messages.on(IMAGE_VIEWER_MAIN_EVENTS.ENLARGE, ({ window }) => window.setBounds(places.large));
  messages.on(IMAGE_VIEWER_MAIN_EVENTS.RESTORE, ({ window }) => window.setBounds(places.small));
  messages.on(IMAGE_VIEWER_MAIN_EVENTS.CLOSE, () => viewer?.destroy());

  relay(messages, [IMAGE_VIEWER_RELAYS.PICTURE_WANTED], () => app.mainWindow);
  relay(messages, [IMAGE_VIEWER_RELAYS.PICTURE, IMAGE_VIEWER_RELAYS.PICTURES], () => viewer);
};

export default start;
