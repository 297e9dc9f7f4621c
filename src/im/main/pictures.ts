import { open } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { pictureType } from '@/common/pictureType';
import type { RequestHandler } from '@/platform/runtime/main';
import { LEAST_PICTURE } from '../common/pictures';
import type { FileAccess } from './fileAccess';

/** Gives pages the pictures of messages, by their paths. Whatever is no picture isn't there for them. */
export function pictureHandler(access: FileAccess): RequestHandler {
  return async (_request, response, path) => {
    const none = () => void response.writeHead(404, { 'cache-control': 'no-store' }).end();
    const file = await access.readable(path).then(open, () => undefined);
    if (!file) return none();
    try {
      const { size } = await file.stat();
      const { buffer } = await file.read(Buffer.alloc(4), 0, 4, 0);
      const type = pictureType(buffer);
      if (!type || size < LEAST_PICTURE) return none();
      response.writeHead(200, { 'content-type': type, 'content-length': size, 'cache-control': 'no-store' });
      await pipeline(file.createReadStream({ start: 0, autoClose: false }), response);
    } finally {
      await file.close();
    }
  };
}
