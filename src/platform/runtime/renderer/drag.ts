/**
 * Lets a person move a window without a frame by whatever its page marks with `data-window-drag`. `move` gets the place
 * of the window's corner on the screen.
 */
export function dragWindow(move: (x: number, y: number) => void): void {
  addEventListener('pointerdown', ({ button, target, pointerId, screenX: fromX, screenY: fromY }) => {
    if (button !== 0 || !(target instanceof HTMLElement) || !('windowDrag' in target.dataset)) return;
    const [left, top] = [screenX - fromX, screenY - fromY];
    const follow = (event: PointerEvent) => move(left + event.screenX, top + event.screenY);
    target.setPointerCapture(pointerId);
    target.addEventListener('pointermove', follow);
    target.addEventListener('lostpointercapture', () => target.removeEventListener('pointermove', follow), { once: true });
  });
}
