import { createReadStream, type Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { FastifyReply, FastifyRequest } from 'fastify';

export const VIDEO_PATH = '/video';

/** The first and the last byte that a player wants; nothing when there are no such bytes. */
export function partOf(range: string | undefined, size: number): { start: number; end: number } | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? [];
  if (!from && !to) return { start: 0, end: size - 1 };
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start <= end ? { start, end } : undefined;
}

/** Players fetch the parts that they need. */
export async function sendVideo(file: string, { headers }: FastifyRequest, reply: FastifyReply): Promise<FastifyReply> {
  const found: Stats | undefined = await stat(file).catch(() => undefined);
  if (!found) return reply.code(404).send();
  const { size } = found;
  const part = partOf(headers.range, size);
  if (!part) return reply.code(416).header('content-range', `bytes */${size}`).send();
  if (headers.range) reply.code(206).header('content-range', `bytes ${part.start}-${part.end}/${size}`);
  return reply
    .type('video/mp4')
    .headers({ 'accept-ranges': 'bytes', 'content-length': part.end - part.start + 1, 'cache-control': 'private', 'access-control-allow-origin': '*' })
    .send(createReadStream(file, part));
}
