import { randomInt } from 'node:crypto';

/** A random number of so many digits, as text: an id that nobody can guess from another one. */
export const digits = (length: number) => String(randomInt(10 ** (length - 1), 10 ** length));
