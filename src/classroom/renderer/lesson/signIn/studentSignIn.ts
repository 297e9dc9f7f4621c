import { onScopeDispose, reactive, watch } from 'vue';
import { sha256 } from '@/common/sha256';
import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { CallRollOperation, ReportResult } from '../../../common/classroomEnums';
import { RESULT_CODE } from '../../../common/records';
import { $alertDialog } from '../../components/alertDialog';
import { api } from '../../server/api';
import { classroomReporter } from '../../server/reports';
import { succeeded } from '../../server/secondTry';
import { useClassroomStore } from '../../server/store';
import { insist, whileNewest } from '../live/insist';
import { ask } from './asking';
import { CALL_ROLL } from './callRoll';

/** Milliseconds for which the student sees that it has worked. */
const SUCCESS_SHOWN = 1000;

/** Key under which this computer remembers the last sign-in that was answered, in words that name nobody. */
const SIGNED_IN = 'lastSignIn';
const markOf = (callRollId: string) => sha256(`${callRollId} ${injector.get(ACCOUNT)!.getAccountInfo().userInfo.userId}`);

/** The student's answer to a sign-in. It ends with the component that calls this. */
export function createStudentSignIn() {
  const store = useClassroomStore();
  const state = reactive({ isOpen: false, isSending: false, isAnswered: false, studentSeconds: 0 });
  let callRollId = '';
  let timer: ReturnType<typeof setInterval> | undefined;
  /** For the question whether to close it, which goes with the sign-in. */
  let hasEnded = new AbortController();

  const report = (operation: number, outcome: number = ReportResult.SUCCEED) =>
    classroomReporter.reportCallRoll(store.courseId ?? '', operation, outcome);

  function finish(): void {
    clearInterval(timer);
    state.isOpen = false;
    hasEnded.abort();
  }
  onScopeDispose(finish);

  function countDown(): void {
    if (--state.studentSeconds <= 0) finish();
  }

  async function getStuLastCallRoll(isWanted: () => boolean): Promise<void> {
    const answer = await insist(async () => {
      const last = await api.getLastCallRoll();
      return succeeded(last) ? last : undefined;
    }, isWanted);
    if (!answer) return;
    const { status, ongoingCallRoll: ongoing } = answer;
    finish();
    if (status !== CALL_ROLL.RUNNING || !ongoing) return;
    callRollId = ongoing.callRollId;
    // Who has lost the lesson for a moment has signed in all the same.
    const hasSignedIn = localStorage.getItem(SIGNED_IN) === (await markOf(callRollId));
    if (hasSignedIn || !isWanted()) return;
    Object.assign(state, { isOpen: true, isSending: false, isAnswered: false, studentSeconds: ongoing.leftTime });
    timer = setInterval(countDown, 1000);
    report(CallRollOperation.STU_POP);
  }

  watch(
    () => store.callRoll,
    ({ action = 'START' }, _before, onCleanup) => {
      // Before any notice, too: one may be running already.
      if (action === 'START') return getStuLastCallRoll(whileNewest(onCleanup));
      state.studentSeconds = 0;
      return finish();
    },
    { immediate: true },
  );

  return reactive({
    state,

    async respond(): Promise<void> {
      const answered = callRollId;
      state.isSending = true;
      const { code } = await ask(api.respondCallRoll(answered));
      // The tutor may have begun the next one meanwhile.
      const isStill = answered === callRollId;
      if (isStill) state.isSending = false;
      const isDone = code === RESULT_CODE.OK;
      report(CallRollOperation.STU_CLICK, isDone ? ReportResult.SUCCEED : ReportResult.FAILED);
      if (!isDone) return;
      localStorage.setItem(SIGNED_IN, await markOf(answered));
      if (!isStill) return;
      clearInterval(timer);
      state.isAnswered = true;
      timer = setTimeout(finish, SUCCESS_SHOWN);
    },

    /** Whoever closes it can't sign in any more, and is asked. */
    async close(): Promise<void> {
      if (state.isSending) return;
      state.isOpen = false;
      if (state.isAnswered || state.studentSeconds <= 0) return;
      const { signal } = (hasEnded = new AbortController());
      const question = { alertText: 'KVT_Liveportal_CallRoll_Text', alertClass: 'alert-noclose-dialog', needCancel: true, signal } as const;
      const isSure = await $alertDialog({ ...question, alertConfirm: 'KVT_Liveportal_yes', alertCancel: 'KVT_Liveportal_no' }).catch(
        () => false,
      );
      if (isSure) {
        finish();
        report(CallRollOperation.STU_MINIMIZE);
      } else if (!signal.aborted) {
        state.isOpen = true;
      }
    },
  });
}
