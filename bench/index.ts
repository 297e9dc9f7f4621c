import type { Print } from './report';

/** Measures by name; each prints its ratio against a bare baseline of the same run. */
const MEASURES: Record<string, () => Promise<{ run(print: Print): Promise<void> }>> = {
  start: () => import('./start'),
  calls: () => import('./calls'),
  memory: () => import('./memory'),
  languages: () => import('./languages'),
  database: () => import('./database'),
  delivery: () => import('./delivery'),
  chat: () => import('./chat'),
  groups: () => import('./groups'),
  files: () => import('./files'),
  meeting: () => import('./meeting'),
  share: () => import('./share'),
  crowd: () => import('./crowd'),
  live: () => import('./live'),
  students: () => import('./students'),
  effects: () => import('./effects'),
};

// The log's lines would stand between the results.
console.info = () => undefined;

const chosen = process.argv.slice(2);
for (const [name, load] of Object.entries(MEASURES)) {
  if (chosen.length && !chosen.includes(name)) continue;
  console.log(`\n${name}`);
  await (await load()).run((line) => console.log(`  ${line}`));
}
