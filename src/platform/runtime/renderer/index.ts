import { dragWindow } from './drag';
import { guardPage } from './guard';
import { PageLine } from './line';
import type { PageRuntime } from './types';

export type * from './types';
export { RuntimeError } from '../common/wire';

/** This page's line; there once `connect` has answered. */
export let runtime: PageRuntime;

/** Connects the page with the controller. To be awaited before anything else in the page starts. */
export async function connect(): Promise<PageRuntime> {
  guardPage();
  const line = new PageLine();
  await line.connect();
  if (!line.framed) dragWindow((x, y) => line.move(x, y));
  runtime = line;
  return line;
}
