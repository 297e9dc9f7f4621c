import { createHash } from 'node:crypto';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import type { FastifyPluginCallback } from 'fastify';
import { ZipFile } from 'yazl';

/** Folders of a built client that make up the program. */
const PARTS = ['main', 'pages'];

export interface NewRelease {
  /** Build version: "1.0.9.301". */
  releaseName: string;
  /** A list of lines for each language code. */
  releaseNotes?: Record<string, string[]>;
  /** Folder of the built client: "dist". */
  folder: string;
}

/** The newest release of the client, once there is one. */
export class Releases {
  latest?: { description: Record<string, unknown>; file: string; content: Buffer };

  /** Packs a built client and offers it to all that are older. */
  async publish({ releaseName, releaseNotes, folder }: NewRelease): Promise<void> {
    const archive = new ZipFile();
    for (const part of PARTS) {
      for (const entry of await readdir(join(folder, part), { recursive: true, withFileTypes: true })) {
        const path = join(entry.parentPath, entry.name);
        if (entry.isFile()) archive.addFile(path, path.slice(join(folder, '/').length).replaceAll('\\', '/'));
      }
    }
    archive.end();
    const content = await buffer(archive.outputStream);
    const file = `orvane-${releaseName}.zip`;
    const description = {
      releaseName,
      releaseNotes: releaseNotes && JSON.stringify(releaseNotes),
      file,
      size: content.length,
      sha512: createHash('sha512').update(content).digest('base64'),
    };
    this.latest = { description, file, content };
  }
}

/** The feed that clients look for newer versions in. Without a release it has nothing to say. */
export const updateServer =
  (releases: Releases): FastifyPluginCallback =>
  (app, _options, done) => {
    app.get('/latest.json', (_request, reply) => (releases.latest ? reply.send(releases.latest.description) : reply.callNotFound()));
    app.get<{ Params: { file: string } }>('/:file', ({ params, headers }, reply) => {
      const { latest } = releases;
      if (params.file !== latest?.file) return reply.callNotFound();
      const from = Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0);
      const { length } = latest.content;
      if (from >= length) return reply.code(416).send();
      reply.type('application/zip');
      if (from > 0) reply.code(206).header('content-range', `bytes ${from}-${length - 1}/${length}`);
      return reply.send(latest.content.subarray(from));
    });
    done();
  };
