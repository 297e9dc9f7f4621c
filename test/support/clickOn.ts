import type { ElementHandle, Frame, Page } from 'puppeteer-core';

/** Clicks what a selector finds, as soon as it can be seen, has come to rest and takes a click. */
export async function clickOn(where: Page | Frame | ElementHandle, selector: string): Promise<void> {
  const element = (await where.waitForSelector(selector, { visible: true, timeout: 20_000 }))!;
  await element.evaluate(isReady);
  await element.click().catch((error: Error) => {
    // The press may close its own window before the button is let go.
    if (error.name !== 'TargetCloseError') throw error;
  });
}

/** Writes over what stands in a field. */
export async function overwrite(field: ElementHandle<Element>, text: string): Promise<void> {
  await field.evaluate(isReady);
  await field.click({ count: 3 });
  await field.type(text);
}

/** Menus and dialogs move while they open, and a click would meet their neighbours. What waits for a server takes none. */
async function isReady(element: Element): Promise<void> {
  const place = () => JSON.stringify(element.getBoundingClientRect());
  const isMoved = () =>
    document.getAnimations().some(({ effect, playState }) => {
      const isEndless = effect?.getTiming().iterations === Infinity;
      return playState === 'running' && !isEndless && (effect as KeyframeEffect).target?.contains(element);
    });
  const isWaiting = () => {
    const { x, y, width, height } = element.getBoundingClientRect();
    const top = document.elementFromPoint(x + width / 2, y + height / 2);
    return element.matches(':disabled') || Boolean(top?.closest('.el-loading-mask'));
  };
  // A window that nobody sees draws no frames.
  const frame = () => Promise.race([new Promise(requestAnimationFrame), new Promise((resolve) => setTimeout(resolve, 100))]);
  let before: string;
  do {
    before = place();
    // A transition begins one frame after its element has come.
    await frame();
    await frame();
  } while (isMoved() || place() !== before || isWaiting());
}
