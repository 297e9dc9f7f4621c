import { SHOWN_FILES } from '../common/wire';
import { replaceFrame } from './frameless';
import { guardPage } from './guard';
import { PageLine } from './line';
import type { PageRuntime } from './types';

export type * from './types';

/** This page's line; there once `connect` has answered. */
export let runtime: PageRuntime;

/**
 * Lets the controller find out where files lie that the person has picked, which pages can't see: gives the name for
 * `AppWindow.findPicked`.
 */
export function showFiles(files: readonly File[]): string {
  const holder = globalThis as { [SHOWN_FILES]?: Record<string, readonly File[]> };
  const name = crypto.randomUUID();
  (holder[SHOWN_FILES] ??= {})[name] = files;
  return name;
}

/** Connects the page with the controller. To be awaited before anything else in the page starts. */
export async function connect(): Promise<PageRuntime> {
  guardPage();
  const line = new PageLine();
  await line.connect();
  if (!line.framed) replaceFrame(line);
  runtime = line;
  return line;
}
