import type { PageHello } from './channel';

/** The application's own host. Names below "localhost" never leave the machine, and each has its own cookies and storage. */
export const APPLICATION_HOST = 'orvane.localhost';

/** Where the server answers pages, below the application's own host. */
export const LINE_PATH = '/-/line';
export const ASK_NOW_PATH = '/-/ask';

/** Subprotocol of the line; the page offers its secret as the second one. */
export const PROTOCOL = 'orvane';
/** Header that carries the secret of a blocking request. */
export const SECRET_HEADER = 'x-orvane-secret';
/** Property of a page's global object that holds its secret until the page has connected. */
export const SECRET_PROPERTY = 'orvaneSecret';

/** Property of a page's global object with the files that it shows the controller, by random names. */
export const SHOWN_FILES = 'orvaneFiles';

/** Characters of one message. Whatever is larger travels as a file. */
export const MAX_MESSAGE = 16 * 1024 * 1024;

/** Closing code of a line that another line of the same page has replaced. */
export const REPLACED = 4000;

/** An error on its way to the other side: never its stack. */
export interface Failure {
  message: string;
  code?: string | number;
}

/** What a page sees of its own window and the browser doesn't tell. */
export const NOTICES = ['focus', 'blur', 'change', 'screen', 'barDoubleClick'] as const;
export type Notice = (typeof NOTICES)[number];

/** Where the person drags a window that the system draws no frame around: what changes of its place and size. */
export type PlacedBounds = Partial<Record<'x' | 'y' | 'width' | 'height', number>>;

export type FromPage =
  | [kind: 'send', name: string, args: unknown[]]
  | [kind: 'ask', id: number, name: string, args: unknown[]]
  | [kind: 'notice', notice: Notice]
  | [kind: 'place', bounds: PlacedBounds];

export type ToPage =
  | [kind: 'hello', hello: PageHello, title?: string]
  | [kind: 'unready', failure: Failure]
  | [kind: 'send', name: string, args: unknown[]]
  | [kind: 'answer', id: number, value?: unknown]
  | [kind: 'failure', id: number, failure: Failure];

/** Arguments as they travel: JSON turns `undefined` into `null`, which would defeat default values at the other end. */
export function trimmed(args: readonly unknown[]): unknown[] {
  let length = args.length;
  while (length > 0 && args[length - 1] === undefined) length--;
  return args.slice(0, length);
}

export class RuntimeError extends Error {
  override readonly name = 'RuntimeError';

  constructor(
    message: string,
    readonly code?: string | number,
  ) {
    super(message);
  }
}
