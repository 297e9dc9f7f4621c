/*
 * Serves the client API at one POST route. `clientApi` joins the method tables, prepares form
 * parsing and the bound on strangers, and finds a request's method by its name. Its answer is
 * spread into a success reply; a thrown `Refusal` becomes a reply with that refusal's code, and
 * other errors go on to the server.
 */
import type { FastifyPluginCallback } from 'fastify';
import type { ServiceContext } from '../context';
import { acceptFileForms, acceptForms } from '../forms';
import { Refusal } from '../refusal';
import { agreementMethods } from './agreements';
import { Call, callerOf, wrongRequest, type Method } from './call';
import { RESULT } from './codes';
import { configurationMethods } from './configuration';
import { profileMethods } from './profile';
import { signInMethods } from './signIn';
import { boundStrangers } from './strangers';

/** Bytes. Pictures have up to 10 MB. */
const LARGEST_UPLOAD = 11 * 1024 * 1024;
const LARGEST_CRASH_REPORT = 2 * 1024 * 1024;

const methods: Record<string, Method> = {
  ...signInMethods,
  ...profileMethods,
  ...agreementMethods,
  ...configurationMethods,

  async 'client.crashs'(call) {
    const dump = call.file('upload_file_minidump');
    const about = call.texts();
    // The texts count as well as the dump, and a missing dump counts 0.
    const size = Object.values(about).reduce((sum, text) => sum + text.length, dump?.size ?? 0);
    if (!dump?.size || size > LARGEST_CRASH_REPORT) throw wrongRequest('upload_file_minidump is missing or too large');
    call.context.received.add('crash', about, new Uint8Array(await dump.arrayBuffer()));
    return {};
  },
};

/** One address for all methods; a form's field `method` names the one that is meant. Other servers bring some of them. */
export function clientApi(context: ServiceContext, others: Record<string, Method>): FastifyPluginCallback {
  // A method in `others` replaces one of the same name from `methods`.
  const known = { ...methods, ...others };
  return (app, _options, done) => {
    acceptForms(app);
    acceptFileForms(app, LARGEST_UPLOAD);
    boundStrangers(app, (authorization) => Boolean(callerOf(context, authorization)));

    app.post<{ Body: URLSearchParams | FormData }>('/teamspace/api/clientApi', async ({ body }) => {
      try {
        const call = new Call(context, body);
        const name = call.text('method');
        // Own names only, or `toString` would be found on the prototype and called.
        if (!Object.hasOwn(known, name)) throw wrongRequest('method unknown');
        const caller = callerOf(context, call.text('authorization'));
        const answer = () => known[name]!(call);
        // A known caller's methods go through `turns` under the user id; strangers' run directly.
        // The `await` keeps a late refusal within this `try`.
        return { rtnCode: RESULT.ok, rtnDesc: 'success', ...(await (caller ? context.turns.take(caller, answer) : answer())) };
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        return { rtnCode: error.code, rtnDesc: error.message };
      }
    });
    done();
  };
}
