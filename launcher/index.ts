export { start } from './start';
export { test } from './test';
export { bench } from './bench';
