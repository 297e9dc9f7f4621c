/** For answers of which only the newest request's counts. Each turn gives a function that tells whether it is still the last one. */
export function turns(): () => () => boolean {
  let last = 0;
  return () => {
    const turn = ++last;
    return () => turn === last;
  };
}
