import type { PlacedBounds } from '../common/wire';

/*
 * What a page does for its window where the system draws no frame around it: the window is moved by whatever is marked
 * with `data-window-drag`, resized by its edges, and seen on ground of its own colour.
 */

/** Pixels along an edge, and from a corner, in which the pointer takes hold. */
const EDGE = 4;
const CORNER = 12;
/** Pixels that the hand may slip between two clicks. */
const STILL = 3;

/** Shows on light and on dark pages. */
const LINE = 'rgb(128 134 145 / 70%)';

type Side = -1 | 0 | 1;

export interface FramelessWindow {
  resizable: boolean;
  place(bounds: PlacedBounds): void;
  barDoubleClick(): void;
}

export function replaceFrame(controller: FramelessWindow): void {
  addEventListener('pointerdown', (event) => {
    if (event.button === 0 && isBar(event.target)) moveWindow(event.target, event, controller);
  });
  addEventListener('dblclick', ({ target }) => isBar(target) && controller.barDoubleClick());

  const line = document.createElement('div');
  line.style.cssText = `position: fixed; inset: 0; z-index: 2147483647; box-shadow: inset 0 0 0 1px ${LINE}; pointer-events: none`;
  if (controller.resizable) {
    const sides: Side[] = [-1, 0, 1];
    for (const across of sides) for (const down of sides) if (across || down) line.append(edge(across, down, controller));
  }
  document.documentElement.append(line);
  // Like a frame, bar and edges leave the cursor where it is.
  addEventListener('mousedown', (event) => (isBar(event.target) || line.contains(event.target as Node)) && event.preventDefault());
  // A window that fills the screen has no edges, and its corner belongs to the buttons there. Its outer size may follow later,
  // and nothing tells of that.
  const show = () => (line.hidden = innerWidth >= screen.availWidth && innerHeight >= screen.availHeight);
  addEventListener('resize', show);
  show();
}

function isBar(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && 'windowDrag' in target.dataset;
}

/** The browser tells of a finger where it is in the window only, and calls that its place on the screen. */
function onScreen({ pointerType, clientX, clientY, screenX, screenY }: PointerEvent): { x: number; y: number } {
  return pointerType === 'touch' ? { x: window.screenX + clientX, y: window.screenY + clientY } : { x: screenX, y: screenY };
}

/** Tells how far the pointer has come, wherever on the screen, until the button is let go. */
function follow(element: HTMLElement, press: PointerEvent, moved: (right: number, down: number) => void): void {
  const { x, y } = onScreen(press);
  const tell = (event: PointerEvent) => {
    // Other fingers don't count. On Wayland, a pointer that is led from afar presses as a mouse and moves as a pen.
    if (press.pointerType === 'touch' && event.pointerId !== press.pointerId) return;
    const now = onScreen(event);
    moved(now.x - x, now.y - y);
  };
  element.setPointerCapture(press.pointerId);
  element.addEventListener('pointermove', tell);
  element.addEventListener('lostpointercapture', () => element.removeEventListener('pointermove', tell), { once: true });
}

function moveWindow(bar: HTMLElement, event: PointerEvent, controller: FramelessWindow): void {
  const { screenX: left, screenY: top, outerWidth: width } = window;
  const { x } = onScreen(event);
  const fromLeft = x - left;
  let isMoving = false;
  follow(bar, event, (right, down) => {
    isMoving ||= Math.hypot(right, down) > STILL;
    // A maximised window takes its usual size again, and stays under the pointer.
    if (isMoving) controller.place({ x: x + right - (fromLeft * outerWidth) / width, y: top + down });
  });
}

/** One of the eight places that the window is resized by. */
function edge(across: Side, down: Side, controller: FramelessWindow): HTMLElement {
  const element = document.createElement('div');
  const size = across && down ? CORNER : EDGE;
  const inset = (side: Side, at: Side) => (side === 0 ? `${CORNER}px` : side === at ? '0' : 'auto');
  const cursor = `${['n', '', 's'][down + 1]}${['w', '', 'e'][across + 1]}-resize`;
  element.style.cssText = `position: absolute; inset: ${inset(down, -1)} ${inset(across, 1)} ${inset(down, 1)} ${inset(across, -1)};
    width: ${across ? `${size}px` : 'auto'}; height: ${down ? `${size}px` : 'auto'};
    cursor: ${cursor}; pointer-events: auto; touch-action: none`;
  element.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    const { screenX: x, screenY: y, outerWidth: width, outerHeight: height } = window;
    follow(element, event, (right, below) =>
      controller.place({
        ...(across && { width: width + across * right }),
        ...(across < 0 && { x: x + right }),
        ...(down && { height: height + down * below }),
        ...(down < 0 && { y: y + below }),
      }),
    );
  });
  return element;
}
