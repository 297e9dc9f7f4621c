import type { Page } from 'puppeteer-core';

/** What a window's page meets when the person closes it by the system, with Alt+F4 for one. */
export const pressClose = async (page: Page) => void (await page.createCDPSession()).send('Page.close').catch(() => {});
