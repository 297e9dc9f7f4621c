import { open } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { pictureType } from '@/common/pictureType';
import type { RequestHandler } from '@/platform/runtime/main';

/**
 * Gives pages pictures that lie on this computer. Whatever is no picture, or has fewer bytes than `least`, isn't there for
 * them. `find` gives the path of what they ask for, and fails where they may not have it.
 */
export function pictureHandler(find: (asked: string) => Promise<string>, least = 0): RequestHandler {
  return async (_request, response, asked) => {
    const none = () => void response.writeHead(404, { 'cache-control': 'no-store' }).end();
    const file = await find(asked).then((path) => open(path)).catch(() => undefined);
    if (!file) return none();
    try {
      const { size } = await file.stat();
      const { buffer } = await file.read(Buffer.alloc(4), 0, 4, 0);
      const type = pictureType(buffer);
      if (!type || size < least) return none();
      response.writeHead(200, { 'content-type': type, 'content-length': size, 'cache-control': 'no-store' });
      await pipeline(file.createReadStream({ start: 0, autoClose: false }), response);
    } finally {
      await file.close();
    }
  };
}
