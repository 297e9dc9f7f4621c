import type { ElementHandle, Frame, Page } from 'puppeteer-core';

/** Clicks what a selector finds, as soon as it can be seen and has come to rest. */
export async function clickOn(where: Page | Frame | ElementHandle, selector: string): Promise<void> {
  const element = (await where.waitForSelector(selector, { visible: true, timeout: 20_000 }))!;
  await element.evaluate(standsStill);
  await element.click().catch((error: Error) => {
    // The press may close its own window before the button is let go.
    if (error.name !== 'TargetCloseError') throw error;
  });
}

/** Menus and dialogs move while they open, and a click would meet their neighbours. */
async function standsStill(element: Element): Promise<void> {
  const place = () => JSON.stringify(element.getBoundingClientRect());
  let before: string;
  do {
    before = place();
    await new Promise((resolve) => setTimeout(resolve, 30));
  } while (place() !== before);
}
