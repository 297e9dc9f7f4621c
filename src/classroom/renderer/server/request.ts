import { UPDATER } from '@/common/updater';
import type { HttpResponse } from '@/framework/common/http';
import { client, eventBus, scopedLogger } from '@/framework/renderer';
import { runtime } from '@/platform/runtime/renderer';
import { OnlineCourseClient } from '@/renderer/onlineCourse';
import { CLASSROOM_MAIN_EVENTS } from '../../common/messages';
import { RESULT_CODE, type Result } from '../../common/records';
import { useClassroomStore } from './store';

declare module '@/framework/common/events' {
  interface BusEvents {
    /** The person must complete or sign something before they can teach: the desk opens that step. */
    'supplement-info': [];
  }
}

const log = scopedLogger('request', 'classroom');

const AGREEMENT_UNSIGNED = 1076166407;
/** The class or course is not there any more. */
const GONE = [1076166400, 1076105223, 1076105985];
/** The same, from the groups of the social-network service. */
const GROUP_GONE = 1008;
/** `rtnCode` for a client that is too old. */
const UPDATE_NEEDED = 5;

/** An answer of any of the servers that the classroom asks. */
interface AnyAnswer extends Partial<Result> {
  result?: Partial<Result>;
  rtnCode?: number;
  rtnDesc?: string;
  CException?: { errorCode?: unknown };
}

/** The classroom's way to its servers. Callers get every answer, also those on which something happens here. */
export const request = new OnlineCourseClient({
  csrfToken: () => useClassroomStore().csrfToken || undefined,
  heard(address, answer) {
    const body = answer.data instanceof Uint8Array ? {} : (answer.data as AnyAnswer | undefined);
    logFailure(address, answer, body);
    if (body) act(body);
  },
});

function act({ result, rtnCode, CException }: AnyAnswer): void {
  const code = Number(result?.resultCode);
  if (code === RESULT_CODE.NOT_APPROVED || code === AGREEMENT_UNSIGNED) eventBus.emit('supplement-info');
  if (GONE.includes(code) || Number(CException?.errorCode) === GROUP_GONE) useClassroomStore().classBoxShow = true;
  if (Number(rtnCode) === UPDATE_NEEDED) {
    void client.getService(UPDATER).checkUpdates('classroom');
    runtime.send(CLASSROOM_MAIN_EVENTS.CLOSE);
  }
}

function logFailure(address: string, { status }: HttpResponse<unknown>, body: AnyAnswer | undefined): void {
  const place = address.replace(/:\d+/, '').replace(/\d/g, '*');
  const client = { resultCode: body?.rtnCode, resultDesc: body?.rtnDesc };
  const failed = [body, client, body?.result].find((each) => Number(each?.resultCode));
  if (!body) log.error(`${place} has answered nothing`);
  else if (failed) log.error(`${place} has answered ${failed.resultCode}: ${failed.resultDesc}`);
  else if (status !== 200) log.error(`${place} has answered with status ${status}`);
}
