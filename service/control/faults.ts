import { setTimeout as wait } from 'node:timers/promises';
import type { FastifyReply, FastifyRequest } from 'fastify';

/** What goes wrong with the requests that it matches. Without `status`, `body`, `refuse` and `lose` they are only late. */
export interface Fault {
  /** The beginning of the requests' path. */
  path: string;
  /** Only this method of the client API, such as "client.getToken". */
  method?: string;
  /** Milliseconds. */
  delay?: number;
  /** Answered in place of the server: 200 when only a body is given. */
  status?: number;
  /** A record is sent as JSON, a text as it is. */
  body?: unknown;
  /** The connection ends without an answer. */
  refuse?: boolean;
  /** The server does what it is asked for, and its answer is lost. */
  lose?: boolean;
  /** How many requests it meets; all of them when left out. */
  times?: number;
}

export class Faults {
  #faults: Fault[] = [];

  add(fault: Fault): void {
    this.#faults.push({ ...fault });
  }

  clear(): void {
    this.#faults = [];
  }

  /** The first fault for the path, counted as met. */
  take(path: string, method?: string): Fault | undefined {
    const fault = this.#faults.find(
      (candidate) => path.startsWith(candidate.path) && (!candidate.method || candidate.method === method),
    );
    if (fault?.times !== undefined) {
      fault.times -= 1;
      if (fault.times <= 0) this.#faults = this.#faults.filter((other) => other !== fault);
    }
    return fault;
  }

  /** Stands before every server's handlers. */
  hook = async (request: FastifyRequest, reply: FastifyReply): Promise<FastifyReply | undefined> => {
    const { body } = request;
    const method = body instanceof URLSearchParams || body instanceof FormData ? body.get('method') : undefined;
    const fault = this.take(request.url, typeof method === 'string' ? method : undefined);
    if (!fault) return undefined;
    if (fault.delay) {
      const gone = new AbortController();
      reply.raw.once('close', () => gone.abort());
      try {
        await wait(fault.delay, undefined, { signal: gone.signal });
      } catch {
        return reply.hijack();
      }
    }
    if (fault.refuse) {
      reply.hijack();
      request.raw.socket.destroy();
      return reply;
    }
    if (fault.lose) {
      reply.send = () => {
        request.raw.socket.destroy();
        return reply.hijack();
      };
      return undefined;
    }
    if (fault.status === undefined && fault.body === undefined) return undefined;
    return reply.code(fault.status ?? 200).send(fault.body ?? '');
  };
}
