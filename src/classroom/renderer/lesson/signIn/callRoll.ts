import { onScopeDispose, reactive, ref, watch } from 'vue';
import { utcToLocal } from '@/langs/dateTimeUtil';
import { exportFile } from '@/ui/exportFile';
import { CallRollOperation, ReportResult } from '../../../common/classroomEnums';
import { CALL_ROLL_CODE, RESULT_CODE, type Answer } from '../../../common/records';
import { $alertDialog } from '../../components/alertDialog';
import { tellError } from '../../components/tell';
import { api } from '../../server/api';
import { onClassroomEvent } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { succeeded } from '../../server/secondTry';
import { useClassroomStore } from '../../server/store';
import { ask } from './asking';

declare module '../../server/eventBus' {
  interface ClassroomEvents {
    /** The tutor wants to see the sign-in. */
    toggleSignIn: [];
  }
}

/** Milliseconds between two looks at a running sign-in. */
const PAUSE = 1000;
/** A sign-in's state: there is none, it is running, it has ended. */
export const CALL_ROLL = { NONE: 0, RUNNING: 1, FINISHED: 2 } as const;
export const DURATIONS = [30, 60, 90];

const noResult = () => ({ finishTime: '', totalCount: null as number | null, respondedCount: 0 });

/** The answer to a request for a sheet; nothing where it is the sheet. */
function refusalIn(bytes: Uint8Array): Answer | undefined {
  try {
    return JSON.parse(new TextDecoder().decode(bytes)) as Answer;
  } catch {
    return undefined;
  }
}

/** The tutor's sign-ins. They end with the component that calls this. */
export function createCallRoll() {
  const store = useClassroomStore();
  const isOpen = ref(false);
  const duration = ref(DURATIONS[0]!);
  const result = reactive(noResult());
  const isStarting = ref(false);
  const isExporting = ref(false);
  /** The current or the last one. */
  let callRollId = '';
  /** Grows with each one that the tutor begins. */
  let round = 0;

  const report = (operation: number, outcome: number = ReportResult.SUCCEED, id = store.courseId ?? '') =>
    classroomReporter.reportCallRoll(id, operation, outcome);

  async function getLastCallRoll(): Promise<void> {
    const asked = round;
    // What fails is asked again in a moment, and nothing to tell.
    const answer = await api.getLastCallRoll().catch(() => undefined);
    if (!succeeded(answer) || asked !== round) return;
    const { status, ongoingCallRoll: ongoing, finishedCallRoll: finished } = answer;
    if (status === CALL_ROLL.RUNNING && ongoing) {
      const isKnown = ongoing.callRollId === callRollId;
      callRollId = ongoing.callRollId;
      result.totalCount = ongoing.totalCount;
      result.respondedCount = Math.max(result.respondedCount, ongoing.respondedCount);
      store.teacherSeconds = isKnown ? Math.min(store.teacherSeconds, ongoing.leftTime) : ongoing.leftTime;
    }
    if (status === CALL_ROLL.FINISHED && finished) {
      callRollId = finished.callRollId;
      Object.assign(result, finished);
    }
    store.callRollStatus = Math.max(store.callRollStatus, status);
  }

  let timer: ReturnType<typeof setInterval> | undefined;
  const stopLooking = () => clearInterval(timer);
  watch(
    () => store.callRollStatus === CALL_ROLL.RUNNING,
    (isRunning) => {
      stopLooking();
      if (!isRunning) return undefined;
      timer = setInterval(getLastCallRoll, PAUSE);
      return getLastCallRoll();
    },
  );
  onScopeDispose(stopLooking);

  function open(): void {
    isOpen.value = true;
    duration.value = DURATIONS[0]!;
    report(CallRollOperation.TE_OPEN);
  }
  onClassroomEvent('toggleSignIn', open);

  function close(): void {
    if (isStarting.value) return;
    isOpen.value = false;
    report(CallRollOperation.TE_MINIMIZE);
  }

  return reactive({
    isOpen,
    duration,
    result,
    isStarting,
    isExporting,
    close,

    async start(): Promise<void> {
      isStarting.value = true;
      const { code, answer } = await ask(api.startCallRoll({ duration: duration.value }));
      isStarting.value = false;
      const isStarted = code === RESULT_CODE.OK && answer !== undefined;
      if (isStarted) {
        callRollId = answer.callRollId;
        store.teacherSeconds = duration.value - 1;
      }
      // One that this window doesn't know is still going on.
      if (isStarted || code === CALL_ROLL_CODE.RUNNING) store.callRollStatus = CALL_ROLL.RUNNING;
      report(CallRollOperation.TE_CREATE, isStarted ? ReportResult.SUCCEED : ReportResult.FAILED, callRollId);
    },

    /** Asks first, as long as there is time. */
    async end(): Promise<void> {
      close();
      const hasEnded = new AbortController();
      watch(() => store.callRollStatus, () => hasEnded.abort(), { once: true });
      const question = { alertText: 'KVT_Liveportal_stopCallrolltext', needCancel: true, signal: hasEnded.signal };
      const isSure = await $alertDialog({ ...question, alertConfirm: 'KVT_Liveportal_yes', alertCancel: 'KVT_Liveportal_no' }).catch(
        () => false,
      );
      if (!isSure) {
        if (store.callRollStatus === CALL_ROLL.RUNNING) open();
        return;
      }
      const { code } = await ask(api.stopCallRoll(callRollId));
      if (code === RESULT_CODE.OK) await getLastCallRoll();
    },

    startAgain(): void {
      round++;
      duration.value = DURATIONS[0]!;
      Object.assign(result, noResult());
      store.callRollStatus = CALL_ROLL.NONE;
    },

    async exportList(): Promise<void> {
      const told = (outcome: unknown) => classroomReporter.reportDevEvent('CallRoll', 'download', 'getCallRoll', outcome);
      // The next one may begin meanwhile.
      const name = `${store.roomName}${utcToLocal(result.finishTime, 'yyyyMMddhhmmss')}.xls`;
      isExporting.value = true;
      try {
        const { data } = await api.getCallRollResult(callRollId);
        const refusal = refusalIn(data);
        if (!refusal) {
          told('success');
          await exportFile(data, name);
          return;
        }
        told(refusal.result);
      } catch {
        told('enter catch failed!');
      } finally {
        isExporting.value = false;
      }
      tellError('KVT_Liveportal_teacherSign_Exportfail');
    },
  });
}
