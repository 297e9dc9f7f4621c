/*
 * Brings a student onto the stage by two paths, a raised hand that the tutor grants and an
 * invitation that the student accepts. Both look for missing devices and then meet in follow: with
 * nothing missing, comeUp starts the link at once; otherwise the tutor is told of the gap, and
 * undecided holds it until forceagreeStatus turns true or an abort clears it. The store's
 * linkMicStatus tells whether the student is up already, and state.isHandUp whether a request is
 * still waiting.
 */
import { reactive, watch } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { toast } from '@/ui/toast';
import { $alertDialog, type AlertOptions } from '../../components/alertDialog';
import { personalMark } from '../../components/personalMark';
import { onClassroomEvent } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import { createDevices, type Device } from '../live/devices';
import type { ImHandler } from '../live/imHandler';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';

const log = scopedLogger('stuCameraContainer', 'classroom');

/** Milliseconds between two raised hands. */
const PAUSE = 3000;
/** Seconds for which a hand stays up. */
const DAY = 86_400;

/** What is missing, as the tutor's window knows it too. */
const MISSING = { NOTHING: 0, MICROPHONE: 1, CAMERA: 2, ALL: 3 } as const;
type Missing = (typeof MISSING)[keyof typeof MISSING];

/**
 * With NOTHING missing there is no entry, and raiseHand asks no question; ALL has none because
 * raiseHand ends before it looks here.
 */
const RAISE_HAND_ANYWAY: Partial<Record<Missing, string>> = {
  [MISSING.MICROPHONE]: 'KVT_Liveportal_NoAudioForRaiseHand',
  [MISSING.CAMERA]: 'KVT_Liveportal_NoVideoForRaiseHand',
};
const INVITATION: Partial<Record<Missing, string>> = {
  [MISSING.NOTHING]: 'KVT_Teacher_AskForQuestion',
  [MISSING.MICROPHONE]: 'KVT_Teacher_AskForQuestion_NoMicrophone',
  [MISSING.CAMERA]: 'KVT_Teacher_AskForQuestion_NoCamera',
};

const YES_OR_NO = { alertConfirm: 'KVT_Liveportal_yes', alertCancel: 'KVT_Liveportal_no', needCancel: true };
const CONFIRM = { alertConfirm: 'KVT_Liveportal_stuChangeConfirm', alertCancel: 'KVT_Liveportal_stuChangeCancel', needCancel: true };

/**
 * A dialog that rejects counts as a no, so callers get a plain boolean and need no catch.
 */
const agrees = (question: AlertOptions) =>
  $alertDialog(question).then(
    () => true,
    () => false,
  );

/** Asks before others see and hear the student, unless that was settled once and for all. */
async function consents(storage: string, question: AlertOptions): Promise<boolean> {
  const mark = personalMark(storage);
  const tick = { label: 'KVT_Liveportal_DonotRemind', take: () => mark.set() };
  // A mark that is set counts as a yes and skips the dialog. Otherwise the dialog gets the tick,
  // whose take sets the mark for later calls.
  return (await mark.isSet()) || agrees({ ...question, tick });
}

/** A student's ways onto the stage and off it, and what the tutor does there about the student. */
export function createStudentLinkMic(live: LivecastRTCUtils, imHandler: ImHandler) {
  const store = useClassroomStore();
  const { isOn, turnDevice } = createDevices(live);
  const state = reactive({ isHandUp: false });
  let lastHand = 0;
  /** The tutor has called, and decides whether the student can do without this. */
  let undecided: Missing | undefined;

  function findMissing(): Missing {
    // With a camera but no recording device the result is MICROPHONE (1); with neither it is ALL
    // (3).
    const hasCamera = live.getVideoDevices().length > 0;
    if (live.getAudioRecordingDevices().length > 0) return hasCamera ? MISSING.NOTHING : MISSING.CAMERA;
    return hasCamera ? MISSING.MICROPHONE : MISSING.ALL;
  }

  const failed = (key: string) => toast(i18n.t(key), 'error');

  async function comeUp(missing: Missing): Promise<void> {
    // Cleared before the first wait, so a further forceagreeStatus can't start a second link for
    // the same question.
    undecided = undefined;
    const enableCamera = missing !== MISSING.CAMERA;
    // A class that the tutor has muted is joined with the microphone off, even if the student has
    // one.
    const enableMic = missing !== MISSING.MICROPHONE && !store.stuAudiomuteallStatus;
    const { code } = await live.startLinkMic({ enableCamera, enableMic, liveId: store.liveId ?? '' });
    // Read before it is cleared, since the toast, the report and the count below are for a granted
    // hand. An invited student's hand is down by now, so they get none of these.
    const wasHandUp = state.isHandUp;
    state.isHandUp = false;
    if (code !== 0) {
      failed('KVT_Liveportal_ApplyLinkMicFailed');
      return;
    }
    if (wasHandUp) {
      toast(i18n.t('KVT_Liveportal_TeacherAgreeRiseHand'));
      classroomReporter.teacherAgree(store.roomId ?? '');
      store.manyLineOperModel.acceptRaiseHand++;
    }
    live.enableAudioVolumeIndication(500, 3, true);
    // They are going on already: this tells of those that give nothing.
    await Promise.all([enableCamera && turnDevice('video', true), enableMic && turnDevice('audio', true)]);
  }

  async function askTutor(missing: Missing): Promise<void> {
    // Set before the message goes out, so that a quick answer from the tutor already finds it.
    undecided = missing;
    await imHandler.sendCustomMsg({ command: 'missdevice', devicetype: missing, teacherId: store.creatorId });
  }

  /** The tutor has a say about students who lack something. */
  const follow = (missing: Missing) => (missing === MISSING.NOTHING ? comeUp(missing) : askTutor(missing));

  onClassroomEvent('onApplyLinkMicResultNotify', async ({ result }) => {
    // A refusal ends here, and so does a result that comes when the student is on the stage
    // already.
    if (!result?.applyLinkMicResult || store.linkMicStatus) return;
    const missing = findMissing();
    await follow(missing);
    if (missing === MISSING.ALL) failed('KVT_Liveportal_NoDeviceForRaiseHand');
  });

  onClassroomEvent('onInviteLinkMicNotify', async ({ result }) => {
    if (!result || store.linkMicStatus) return;
    const missing = findMissing();
    // Without any device there is nothing to ask the student: the tutor hears of it straight away
    // and may still call them up through forceagreeStatus.
    if (missing === MISSING.ALL) {
      await askTutor(missing);
      return;
    }
    // ALL has left above, so there is a text for each value that gets here.
    const invitation = { alertTitle: 'KVT_Liveportal_QuandorOrvane', alertText: INVITATION[missing]! };
    if (!(await agrees({ ...invitation, alertConfirm: 'KVT_Liveportal_RiseHandWaitSpeekAgree', comesByItself: true }))) return;
    const consent = { alertConfirm: 'KVT_Liveportal_stuAcceptTeacherHandAgree', alertCancel: 'KVT_Liveportal_UploadCancel', needCancel: true };
    if (!(await consents('teacherAskList', { ...consent, alertText: 'KVT_Liveportal_stuAcceptTeacherHand' }))) return;
    // The student's own request is withdrawn before the invitation is accepted. With isHandUp
    // false, comeUp doesn't take this for a granted hand.
    if (state.isHandUp) await live.cancelApplyLinkMic();
    state.isHandUp = false;
    const inviterParticipantId = result.inviterParticipant.participantId;
    const { code } = await live.inviteLinkMicAnswer({ inviterParticipantId, inviteLinkMicResult: true });
    if (code !== 0) failed('KVT_Liveportal_ApplyLinkMicFailed');
    else await follow(missing);
  });

  watch(
    () => store.forceagreeStatus,
    async (isWanted) => {
      // Set back at once, so that the tutor's next true is a change that this watch sees. A run
      // with false starts nothing.
      store.forceagreeStatus = false;
      if (isWanted && undecided !== undefined && !store.linkMicStatus) await comeUp(undecided);
    },
  );

  // Also before the student has come up, where the tutor doesn't want them without a device.
  onClassroomEvent('onAbortLinkMicNotify', async ({ code }) => {
    if (code !== 0) return;
    state.isHandUp = false;
    undecided = undefined;
    // Read before the link is stopped, as the status may differ afterwards. A student who was not
    // up yet gets no message that the tutor hung up.
    const wasUp = store.linkMicStatus;
    await live.stopLinkMic();
    if (wasUp) toast(i18n.t('KVT_Liveportal_TeacherHungUp'));
  });

  async function followTutor(isHeard: boolean): Promise<void> {
    // A microphone that is already as the tutor wants it is left alone, so unmuting one that is on
    // shows no toast.
    if (!store.linkMicStatus || isOn('audio') === isHeard) return;
    // Nobody may be heard without knowing it.
    if ((await turnDevice('audio', isHeard)) && isHeard) toast(i18n.t('KVT_Liveportal_TeaAudioOn'));
  }
  onClassroomEvent('onControlLiveMicNotify', ({ result }) => {
    if (!result) return;
    // Kept also for students off the stage, because comeUp reads it later: with enableMic 0 they
    // come up silent.
    store.stuAudiomuteallStatus = result.enableMic === 0;
    void followTutor(result.enableMic === 1);
  });
  onClassroomEvent('onControlParticipantMicNotify', ({ result }) => {
    if (!result || !store.linkMicStatus) return;
    // Muting is announced here, even if the microphone was off already; followTutor announces the
    // opposite, once the device is really on.
    if (result.enableMic === 0) toast(i18n.t('KVT_Liveportal_TeaAudiomute'));
    void followTutor(result.enableMic === 1);
  });

  // Any change of endLiveStatus drops the hand in this window, without a request to the service.
  watch(
    () => store.endLiveStatus,
    () => (state.isHandUp = false),
  );

  async function lowerHand(): Promise<void> {
    const question = { alertTitle: 'KVT_Liveportal_Remind', alertText: 'KVT_Liveportal_stuCancelApplyTip' };
    if (!(await agrees({ ...question, ...YES_OR_NO }))) return;
    const { code } = await live.cancelApplyLinkMic();
    // If the service refuses, the hand stays up in the state, and the next click offers to lower
    // it again.
    if (code === 0) state.isHandUp = false;
    else failed('KVT_Liveportal_CancelApplyLinkMicFailed');
  }

  async function raiseHand(): Promise<void> {
    classroomReporter.studentRiseHand(store.roomId ?? '');
    // Counted before any question, so the number includes attempts that the student breaks off
    // below.
    store.manyLineOperModel.raiseHand++;
    if (!(await consents('studentCameraList', { ...YES_OR_NO, alertText: 'KVT_Liveportal_RiseHandTips' }))) return;
    // After a hand at 10,000 ms, a click at 12,000 is turned away (2,000 < 3,000). It doesn't move
    // lastHand, so a click at 13,000 goes through.
    if (Date.now() - lastHand < PAUSE) {
      toast(i18n.t('KVT_Liveportal_stuNotHandAlways'));
      return;
    }
    // Set before the devices are checked, so an attempt that fails for want of them starts the
    // pause too.
    lastHand = Date.now();
    const missing = findMissing();
    if (missing === MISSING.ALL) {
      await agrees({ alertText: 'KVT_Liveportal_NoDeviceForRaiseHand', alertConfirm: CONFIRM.alertConfirm });
      return;
    }
    const question = RAISE_HAND_ANYWAY[missing];
    if (question && !(await agrees({ ...CONFIRM, alertText: question }))) return;
    const { code } = await live.applyLinkMic({ liveId: store.liveId ?? '', expiredTime: DAY });
    state.isHandUp = code === 0;
    if (code === 0) toast(i18n.t('KVT_Liveportal_RiseHandWaitAgree'));
    else failed('KVT_Liveportal_ApplyLinkMicFailed');
  }

  return {
    state,

    async toggleHand(): Promise<void> {
      // Comes before the checks on the lesson, so a hand that is up can be lowered whatever the
      // lesson's state.
      if (state.isHandUp) await lowerHand();
      else if (store.endLiveStatus) toast(i18n.t('KVT_CourseEnded'));
      else if (!store.roomLiveStatus.startTime) toast(i18n.t('KVT_Liveportal_stuHandnotStartTip'));
      else await raiseHand();
    },

    toggleDevice: (device: Device) => turnDevice(device, !isOn(device)),

    /** Off the stage. */
    async unActive(): Promise<void> {
      const { code } = await live.stopLinkMic();
      if (code !== 0) log.error('stop link mic fail', code);
    },
  };
}

export type StudentLinkMic = ReturnType<typeof createStudentLinkMic>;
