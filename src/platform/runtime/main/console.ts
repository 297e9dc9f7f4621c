import type { Protocol } from 'devtools-protocol';
import type { ConsoleMessage } from './types';

const LEVELS: Partial<Record<Protocol.Runtime.ConsoleAPICalledEvent['type'], ConsoleMessage['level']>> = {
  debug: 0,
  warning: 2,
  error: 3,
  assert: 3,
};

/** What a page has written to its console. */
export function consoleMessage({ type, args }: Protocol.Runtime.ConsoleAPICalledEvent): ConsoleMessage {
  return { level: LEVELS[type] ?? 1, text: args.map(({ value, description }) => description ?? String(value)).join(' ') };
}
