import type { DrawingNotice, DrawnLine, LineName } from './drawing';

const keyOf = ({ owner, number }: LineName) => `${owner} ${number}`;

/** Lines as they grow and go. */
export class DrawnLines {
  readonly #lines = new Map<string, DrawnLine>();

  constructor(lines: readonly DrawnLine[]) {
    for (const drawn of lines) this.take({ drawn });
  }

  get all(): readonly DrawnLine[] {
    return [...this.#lines.values()];
  }

  /** The whole line of which this names one, or is a part. */
  find(name: LineName): DrawnLine | undefined {
    return this.#lines.get(keyOf(name));
  }

  take(notice: DrawingNotice): void {
    if ('drawn' in notice) {
      const { drawn } = notice;
      const line = this.find(drawn);
      if (line) line.points.push(...drawn.points);
      else this.#lines.set(keyOf(drawn), { ...drawn, points: [...drawn.points] });
    } else if ('gone' in notice) {
      for (const name of notice.gone) this.#lines.delete(keyOf(name));
    }
  }
}
