import { onScopeDispose, reactive, watch } from 'vue';
import { CallRollOperation, ReportResult } from '../../../common/classroomEnums';
import { RESULT_CODE } from '../../../common/records';
import { $alertDialog } from '../../components/alertDialog';
import { api } from '../../server/api';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import { ask } from './asking';
import { CALL_ROLL } from './callRoll';

/** Milliseconds for which the student sees that it has worked. */
const SUCCESS_SHOWN = 1000;

/** The student's answer to a sign-in. It ends with the component that calls this. */
export function createStudentSignIn() {
  const store = useClassroomStore();
  const state = reactive({ isOpen: false, isAnswered: false, studentSeconds: 0 });
  let callRollId = '';
  let timer: ReturnType<typeof setInterval> | undefined;

  const report = (operation: number, outcome: number = ReportResult.SUCCEED) =>
    classroomReporter.reportCallRoll(store.courseId ?? '', operation, outcome);

  function finish(): void {
    clearInterval(timer);
    state.isOpen = false;
  }
  onScopeDispose(finish);

  function countDown(): void {
    if (--state.studentSeconds <= 0) finish();
  }

  async function getStuLastCallRoll(): Promise<void> {
    const answer = await api.getLastCallRoll().catch(() => undefined);
    if (answer?.result.resultCode !== RESULT_CODE.OK) return;
    const { status, ongoingCallRoll: ongoing } = answer;
    finish();
    if (status !== CALL_ROLL.RUNNING || !ongoing) return;
    callRollId = ongoing.callRollId;
    Object.assign(state, { isOpen: true, isAnswered: false, studentSeconds: ongoing.leftTime });
    timer = setInterval(countDown, 1000);
    report(CallRollOperation.STU_POP);
  }
  // One may be running already.
  void getStuLastCallRoll();
  watch(
    () => store.callRoll,
    ({ action }) => {
      if (action === 'START') return getStuLastCallRoll();
      state.studentSeconds = 0;
      finish();
    },
  );

  return reactive({
    state,

    async respond(): Promise<void> {
      const { code } = await ask(api.respondCallRoll(callRollId));
      const isDone = code === RESULT_CODE.OK;
      report(CallRollOperation.STU_CLICK, isDone ? ReportResult.SUCCEED : ReportResult.FAILED);
      if (!isDone) return;
      clearInterval(timer);
      state.isAnswered = true;
      timer = setTimeout(finish, SUCCESS_SHOWN);
    },

    /** Whoever closes it can't sign in any more, and is asked. */
    async close(): Promise<void> {
      state.isOpen = false;
      if (state.isAnswered || state.studentSeconds <= 0) return;
      const question = { alertText: 'KVT_Liveportal_CallRoll_Text', alertClass: 'alert-noclose-dialog', needCancel: true } as const;
      const isSure = await $alertDialog({ ...question, alertConfirm: 'KVT_Liveportal_yes', alertCancel: 'KVT_Liveportal_no' }).catch(
        () => false,
      );
      if (isSure) {
        finish();
        report(CallRollOperation.STU_MINIMIZE);
      } else {
        state.isOpen = state.studentSeconds > 0;
      }
    },
  });
}
