/**
 * A named message between the controller and a page. The name travels; the
 * types exist only for the compiler and hold both ends to one form.
 */
export interface Channel<Args extends readonly unknown[] = [], Reply = void> {
  readonly name: string;
  /** The kinds of window whose pages may send on it. Absent on what only the controller sends. */
  readonly from?: readonly string[];
  /** Never set: carries the types. */
  readonly types?: { args: Args; reply: Reply };
}

export function channel<Args extends readonly unknown[] = [], Reply = void>(
  name: string,
  from?: readonly string[],
): Channel<Args, Reply> {
  return { name, from };
}

/** What a page receives when it connects, before its own code starts. */
export interface PageHello {
  /** The id of the window, as the controller knows it. */
  windowId: number;
  /** The kind that the controller gave the window when it opened it. */
  kind: string;
  /** The system draws a frame around the window, with its own title and buttons. */
  framed: boolean;
  /** The person may change the window's size. */
  resizable: boolean;
  /** Values that the application hands over; see `WindowOptions.handOver`. */
  handed: Record<string, unknown>;
}

/** Ends what a call began: a subscription, a handler, a timer. Calling it again does nothing. */
export type Dispose = () => void;
