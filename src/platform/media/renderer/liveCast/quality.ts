const INTERVAL = 3_000;

/** The most milliseconds that a question and its answer may take, for each `txQuality`. */
const GRADES = [
  [100, 1],
  [250, 2],
  [500, 4],
  [1000, 5],
] as const;
const WORST = 6;

/** Tries the way to the server now and then, until the returned function is called. `ask` answers false when nothing gets through. */
export function watchQuality(ask: () => Promise<boolean>, report: (txQuality: number) => void): () => void {
  let isOver = false;
  const look = async () => {
    const start = performance.now();
    const isThere = await ask();
    const delay = performance.now() - start;
    if (!isOver) report((isThere && GRADES.find(([most]) => delay <= most)?.[1]) || WORST);
  };
  const timer = setInterval(look, INTERVAL);
  void look();
  return () => {
    isOver = true;
    clearInterval(timer);
  };
}
