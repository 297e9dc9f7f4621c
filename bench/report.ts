export type Print = (line: string) => void;

export interface Comparison {
  measure: string;
  /** What ours needs, and what the bare baseline does. */
  value: number;
  baseline: number;
  unit: string;
  /** The baseline in words. */
  against: string;
  /** The most that ours may be of the baseline, or may need more than it. */
  aim: { times: number } | { more: number };
}

/** One line: measure, value, baseline, ratio, aim, and whether it is met. */
export function compare({ measure, value, baseline, unit, against, aim }: Comparison): string {
  const amount = (number: number) => `${number >= 100 ? Math.round(number) : Number(number.toPrecision(2))} ${unit}`;
  const ratio = value / baseline;
  const [goal, isMet] =
    'times' in aim
      ? [`at most ${aim.times} times`, ratio <= aim.times]
      : [`at most ${amount(aim.more)} more`, value - baseline <= aim.more];
  const found = 'times' in aim ? '' : `, ${amount(value - baseline)} more`;
  return `${measure}: ${amount(value)}, ${against}: ${amount(baseline)}; ${ratio.toFixed(2)} times${found} (aim: ${goal}; ${isMet ? 'met' : 'MISSED'})`;
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}
