import type { FastifyInstance } from 'fastify';

/** Bytes within which a form says who sends it. */
const HEAD = 10_000;
/** Bytes that anybody may send at any time, such as a sign-in. */
const LITTLE = 50_000;
/** Bytes that may be on their way at once from all whom nobody knows; those who come later can't send any more. */
const MOST = 50_000_000;

/** Signed-in people send large files, and the others nothing but crash reports. `isKnown` looks at a form's `authorization`. */
export function boundStrangers(app: FastifyInstance, isKnown: (authorization: string) => boolean): void {
  let all = 0;
  app.addHook('preParsing', ({ raw }, _reply, payload, next) => {
    let head = '';
    let size = 0;
    const count = (chunk: Buffer) => {
      if (head.length < HEAD) {
        head += chunk.toString('latin1');
        const [, authorization = ''] = /name="authorization"\r\n\r\n(.*)\r\n/.exec(head) ?? [];
        if (isKnown(authorization)) {
          payload.off('data', count);
          return;
        }
      }
      size += chunk.length;
      all += chunk.length;
      if (size > LITTLE && all > MOST) raw.destroy();
    };
    payload.on('data', count);
    raw.once('close', () => (all -= size));
    next(null, payload);
  });
}
