/** Runs works one after another, in the order in which they are given. A failure concerns its own caller only. */
export function serial(): <T>(work: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const next = last.then(work);
    last = next.catch(() => undefined);
    return next;
  };
}

/** The same for each key by itself. */
export function serialByKey(): <T>(key: string, work: () => Promise<T>) => Promise<T> {
  const turns = new Map<string, ReturnType<typeof serial>>();
  return (key, work) => {
    let turn = turns.get(key);
    if (!turn) turns.set(key, (turn = serial()));
    return turn(work);
  };
}
