import type { Channel, PageHello } from '../common/channel';
import type { PlacedBounds } from '../common/wire';

/** A page's line to the controller. */
export interface PageRuntime extends PageHello {
  send<Args extends readonly unknown[]>(channel: Channel<Args, unknown>, ...args: Args): void;
  /**
   * Ends exactly once: with the answer, or with an error when it fails, is refused or the line breaks. The error of a
   * handler that failed bears its message and `code`, never its stack.
   */
  ask<Args extends readonly unknown[], Reply>(channel: Channel<Args, Reply>, ...args: Args): Promise<Awaited<Reply>>;
  /** Blocks the page; only for what can change meanwhile and is needed at once. */
  askNow<Args extends readonly unknown[], Reply>(channel: Channel<Args, Reply>, ...args: Args): Awaited<Reply>;
  /** Messages of the controller, and those raised in the page itself. */
  on<Args extends readonly unknown[]>(channel: Channel<Args, unknown>, listener: (...args: NoInfer<Args>) => void): () => void;
  /** Tells the page's own listeners, as if the controller had sent it. */
  raise<Args extends readonly unknown[]>(channel: Channel<Args, unknown>, ...args: Args): void;
  /** Moves and resizes the page's own window, within the limits of its size. */
  place(bounds: PlacedBounds): void;
}
