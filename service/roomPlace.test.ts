import { expect, test, vi } from 'vitest';
import type { Line } from './roomLine';
import { RoomPlace } from './roomPlace';

const SECOND = 1000;

function openLine() {
  const heard: string[] = [];
  let latest = 0;
  const line: Line<string> = {
    notify(notice, number = latest) {
      heard.push(notice);
      latest = number;
    },
    close: () => undefined,
  };
  return { line, heard, latest: () => latest };
}

test('a device that comes back gets what was said lately, and all since its line was lost, after the last notice that it has', () => {
  vi.useFakeTimers();
  const place = new RoomPlace<string>();
  const say = (notice: string, seconds: number) => {
    place.hear(notice);
    vi.advanceTimersByTime(seconds * SECOND);
  };
  const first = openLine();
  place.line = first.line;
  say('long ago', 41);
  say('had', 1);
  const had = first.latest();
  say('into silence', 20);
  place.line = undefined;
  say('in absence', 120);
  place.hear('just now');

  // The answer may be lost with its line, too.
  for (const last of [had, had, 0]) {
    const { line, heard, latest } = openLine();
    place.resume(line, last);
    expect(heard).toEqual(['into silence', 'in absence', 'just now']);
    expect(latest()).toBeGreaterThan(had);
  }
  vi.useRealTimers();
});
