/*
 * Checks that a full list drops its oldest event: of 0 to 100, the events 1 to 100 stay.
 */
import { expect, it } from 'vitest';
import { RendererReporter } from './reporter';

it('holds the last 100 events until reporting is switched on', () => {
  const reporter = new RendererReporter();
  for (let event = 0; event <= 100; event++) reporter.report(String(event), 'event', {});
  expect(reporter._tasksList.map(({ eventId }) => Number(eventId))).toEqual(Array.from({ length: 100 }, (_, i) => i + 1));
});
