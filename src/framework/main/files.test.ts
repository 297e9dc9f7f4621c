/*
 * Runs `FileHandler` against real files in a temporary folder that each test gets anew. Changes
 * are set without waiting; `flush` then marks the moment from which the files can be compared with
 * what was set. The last test bundles the handler and runs it in a child process, since only a
 * process of its own can be killed in the middle of a writing.
 */
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { build } from 'vite';
import { FileHandler } from './files';
import { ConfigStore } from './stores';

let folder: string;
const contentOf = (name: string) => JSON.parse(readFileSync(join(folder, name), 'utf8')) as unknown;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-files-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it('writes each key path into what the file holds, in the order of the changes', async () => {
  writeFileSync(join(folder, 'state.json'), '{"kept":1}');
  const files = new FileHandler(folder);
  const list = [1];
  // The first change starts a writing at once, and the others pile up behind it. They are applied
  // in order, so the last count, 500, wins.
  for (let count = 0; count <= 500; count++) files.setFileItem('state', 'my.count', count);
  files.setFileItem('state', 'my.list', list);
  files.setFileItem('config', 'my.locale', 'fr_FR');
  // Must not reach the file: the value became JSON text when it was set, so the list stays `[1]`.
  list.push(2);
  const expected = { kept: 1, my: { count: 500, list: [1] } };
  // Compared before `flush`, so the changes that still wait have to be laid over the file's
  // content.
  expect(files.getFileItem('state')).toEqual(expected);
  await files.flush();
  expect(contentOf('state.json')).toEqual(expected);
  expect(contentOf('config.json')).toEqual({ my: { locale: 'fr_FR' } });
});

// A text cut off in the middle, and two that are valid JSON but no object with keys.
it.each(['{"my":{"loc', '[1]', 'null'])('a file that holds %s gives the defaults and is kept aside', async (text) => {
  writeFileSync(join(folder, 'config.json'), text);
  const files = new FileHandler(folder);
  const store = new ConfigStore(files);
  // This reading already moves the bad file aside, so the writing below starts from an empty
  // object. The defaults never get into the file.
  expect(store.getStore()).toEqual({ my: { autoUpdate: true, beautyParams: { beautySwitch: true, beautyLevel: 0.25 } } });
  store.setItem('my.locale', 'fr_FR', true);
  await files.flush();
  expect(contentOf('config.json')).toEqual({ my: { locale: 'fr_FR' } });
  const aside = readdirSync(folder).find((name) => name.startsWith('config.broken-'));
  expect(readFileSync(join(folder, aside!), 'utf8')).toBe(text);
});

it('a change that could not be written is written with the next one', async () => {
  const files = new FileHandler(folder);
  // A folder under this name makes the writing of `config.json` fail, while `state.json` isn't
  // affected.
  mkdirSync(join(folder, 'config.json.new'));
  files.setFileItem('config', 'a', 1);
  files.setFileItem('state', 'a', 1);
  // Resolves in spite of the failure, which is only logged. The change stays in the list, because
  // changes are taken out only after their writing.
  await files.flush();
  expect(existsSync(join(folder, 'config.json'))).toBe(false);
  expect(contentOf('state.json')).toEqual({ a: 1 });
  rmSync(join(folder, 'config.json.new'), { recursive: true });
  files.setFileItem('config', 'b', 2);
  await files.flush();
  expect(contentOf('config.json')).toEqual({ a: 1, b: 2 });
});

it('a process that is killed while it writes leaves a whole file with everything that was finished', async () => {
  const source = fileURLToPath(new URL('../../', import.meta.url));
  // Plain Node doesn't know the `@` alias, so the child gets a bundle in which it is resolved.
  await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@': source } },
    build: {
      ssr: join(source, 'framework/main/files.ts'),
      outDir: join(folder, 'code'),
      rolldownOptions: { output: { entryFileNames: 'files.mjs' } },
    },
  });
  // The long filling gives each writing more to do, so that the kill can hit one. A count is
  // printed only after its `flush`: whatever the parent hears of must be in the file.
  const script = `
    import { FileHandler } from ${JSON.stringify(join(folder, 'code', 'files.mjs'))};
    const files = new FileHandler(${JSON.stringify(folder)});
    files.setFileItem('config', 'filling', 'x'.repeat(200_000));
    for (let count = 1; count <= 1000; count++) {
      files.setFileItem('config', 'count', count);
      await files.flush();
      process.stdout.write(count + '\\n');
    }`;
  // Round 1 kills 1 ms after count 4 is heard, round 6 waits 2 ms after count 24.
  for (let round = 1; round <= 6; round++) {
    rmSync(join(folder, 'config.json'), { force: true });
    const child = spawn(process.execPath, ['--input-type=module', '-e', script], { stdio: ['ignore', 'pipe', 'inherit'] });
    let finished = 0;
    await new Promise((resolve) => {
      child.once('close', resolve);
      child.stdout.on('data', (text: Buffer) => {
        finished = Number(text.toString().trim().split('\n').at(-1));
        // Each round at another moment of the writing.
        if (finished >= round * 4) setTimeout(() => child.kill('SIGKILL'), round % 4);
      });
    });
    // Shows that the child was killed and didn't simply reach its end.
    expect(child.signalCode).toBe('SIGKILL');
    const { count, filling } = contentOf('config.json') as { count: number; filling: string };
    expect(filling).toHaveLength(200_000);
    // May be higher than `finished`: the file can be replaced just before the kill, with its count
    // not printed yet.
    expect(count).toBeGreaterThanOrEqual(finished);
  }
});
