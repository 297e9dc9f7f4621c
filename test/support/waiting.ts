import type { Page } from 'puppeteer-core';
import { vi } from 'vitest';
import type { Client } from './client';

/** Milliseconds; machines may be busy. */
const timeout = 60_000;

export const eventually = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout, interval: 50 });
export const reads = (page: Page, text: string) => page.waitForSelector(`text/${text}`, { visible: true, timeout });

/** Ends with the question gone: the next one may have the same button. */
export async function answers(client: Client, page: Page, question: string, button: string): Promise<void> {
  await reads(page, question);
  await client.click('button', button, page);
  await page.waitForSelector(`text/${question}`, { hidden: true });
}
