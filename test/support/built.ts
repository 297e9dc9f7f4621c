import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

const dist = process.env.ORVANE_DIST ?? join(import.meta.dirname, '../../dist');

/** What `npm start` runs, too. */
export const CLIENT_PROGRAM = join(dist, 'main/main.js');

const service = (await import(/* @vite-ignore */ pathToFileURL(join(dist, 'service/index.js')).href)) as typeof import('../../service');
export const { startService } = service;
export type { Service } from '../../service';
