import type { Channel } from '@/platform/runtime/common/channel';
import type { AppWindow, Messages } from '@/platform/runtime/main';

/** Passes messages on to another window as they are; while there is none they are dropped. */
export function relay(
  messages: Messages,
  channels: readonly Channel<readonly unknown[], unknown>[],
  to: () => AppWindow | undefined,
): void {
  for (const each of channels) messages.on(each, (_sender, ...args) => to()?.page.send(each, ...args));
}
