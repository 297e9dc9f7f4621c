import type { FastifyPluginCallback } from 'fastify';
import type { AccountControl } from '../account/control';
import type { ClassroomControl } from '../classroom/control';
import type { ClientApiControl } from '../clientApi/control';
import type { MeetingControl } from '../conference/control';
import type { ChatControl } from '../im/control';
import type { LiveControl } from '../live/control';
import type { FileControl } from '../mts/control';
import type { Received } from '../received';
import type { SnsControl } from '../sns/control';
import type { Releases } from '../updates';
import type { Fault } from './faults';

export type { Fault } from './faults';

/**
 * What tests can make happen: faults at every server, and what each server brings, an object of a class of its own.
 * People are named by user id or by the name they sign in with.
 */
export interface Control {
  fault(fault: Fault): void;
  clearFaults(): void;
  readonly accounts: AccountControl;
  readonly classroom: ClassroomControl;
  readonly chats: ChatControl;
  readonly clientApi: ClientApiControl;
  readonly live: LiveControl;
  readonly meetings: MeetingControl;
  readonly mts: FileControl;
  readonly received: Received;
  readonly sns: SnsControl;
  readonly updates: Releases;
}

type Method = (...args: unknown[]) => unknown;

/** By the names that they have over HTTP. */
function methodsOf(control: Control): Map<string, Method> {
  const methods = new Map<string, Method>();
  for (const [name, part] of Object.entries(control) as [string, Method | Record<string, Method>][]) {
    if (typeof part === 'function') {
      methods.set(name, part);
      continue;
    }
    for (const method of Object.getOwnPropertyNames(Object.getPrototypeOf(part))) {
      if (method !== 'constructor') methods.set(`${name}.${method}`, part[method]!.bind(part));
    }
  }
  return methods;
}

/** POST /control/ and the method's name, such as "fault" or "accounts.ban", with a JSON list of its arguments. */
export function controlServer(control: Control): FastifyPluginCallback {
  const methods = methodsOf(control);
  return (app, _options, done) => {
    app.post<{ Params: { method: string }; Body: unknown[] }>(
      '/:method',
      { schema: { body: { type: 'array' } } },
      async ({ params, body }, reply) => {
        const method = methods.get(params.method);
        if (!method) return reply.code(404).send({ error: `No control "${params.method}"` });
        try {
          return (await method(...body)) ?? {};
        } catch (error) {
          return reply.code(400).send({ error: (error as Error).message });
        }
      },
    );
    done();
  };
}
