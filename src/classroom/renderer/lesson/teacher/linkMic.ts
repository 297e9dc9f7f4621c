import { computed, onScopeDispose, ref, watch } from 'vue';
import { i18n } from '@/langs';
import { handleNumberLocale } from '@/langs/digits';
import { LIVE_CODE, type LiveCastResult, type StageLimit } from '@/platform/media/renderer/liveCast';
import type { MenuEntry } from '@/ui/ContextMenu.vue';
import { toast } from '@/ui/toast';
import type { LiveMember, OrderCommand } from '../../../common/live';
import { $alertDialog } from '../../components/alertDialog';
import { tellError } from '../../components/tell';
import { onClassroomEvent } from '../../server/eventBus';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import type { ImHandler } from '../live/imHandler';
import type { LivecastRTCUtils } from '../live/livecastRTCUtils';

/** Milliseconds after which nobody waits for a student's answer any more. */
const PATIENCE = 30_000;
/** Seconds for which a student may still say yes. */
const DAY = 86_400;

/** What the tutor reads about a student without a microphone, a camera, or both; the second text is for one without a name. */
const MISSING: Record<number, readonly [string, string]> = {
  1: ['KVT_Liveportal_Examine_Microphone', 'KVT_Liveportal_ExamineThisUser_Microphone'],
  2: ['KVT_Liveportal_Examine', 'KVT_Liveportal_ExamineThisUser'],
  3: ['KVT_Liveportal_ExamineDevice', 'KVT_Liveportal_ExamineDeviceThisUser'],
};
const BOTH = 3;

/** How the tutor brings students onto the stage, mutes them there and takes them off it. */
export function createTeacherLinkMic(live: LivecastRTCUtils, imHandler: ImHandler) {
  const store = useClassroomStore();
  /** Names of those who were called: once each time they have something to say about missing devices, and nobody else has. */
  const called = new Map<string, string>();
  const patience = new Map<string, ReturnType<typeof setTimeout>>();
  onScopeDispose(() => patience.forEach(clearTimeout));

  onClassroomEvent('onApplyLinkMicNotify', ({ result }) => {
    if (!result) return;
    const { participantId, extensions } = result.applyParticipant;
    const who = { userId: participantId, userName: extensions._nickname_media_service_, portraitIcon: extensions._imageUrl_media_service_ };
    store.deleteRaisehandContainer(participantId);
    store.updateOrderContainer({ cmdType: 'raisehand', status: 'add', ...who });
  });
  onClassroomEvent('onCancelApplyLinkMicNotify', ({ result }) => {
    if (result) store.deleteRaisehandContainer(result.applyParticipant.participantId);
  });

  onClassroomEvent('onReportLinkMicStatusNotify', ({ result }) => {
    if (result?.linkMicResult === 1) classroomReporter.reportStartPlay(store.roomId ?? '', result.mediaUid);
  });

  /** Tells why a student can't be called. */
  function tellRefusal(code: number, msg = '{}'): void {
    if (code !== LIVE_CODE.STAGE_FULL) {
      toast(i18n.t('KVT_Liveportal_getUseridByUidErr'), 'error');
      return;
    }
    const { maxLinkMicLimit } = JSON.parse(msg) as StageLimit;
    if (maxLinkMicLimit >= 1) store.maxAllowConnections = maxLinkMicLimit;
    toast(i18n.t('KVT_Liveportal_ConnectionNum', [handleNumberLocale(store.maxAllowConnections)]));
  }

  /** Whether the room has done it; else the tutor reads so. */
  async function isDone(answer: Promise<LiveCastResult>): Promise<boolean> {
    const { code } = await answer;
    if (code !== 0) tellError('KVT_Liveportal_stuOpeError');
    return code === 0;
  }

  const hangUp = (linkMicParticipantIds: string[]) => isDone(live.abortLinkMic({ linkMicParticipantIds }));

  async function invite({ participantId, extensions }: LiveMember): Promise<void> {
    const show = (askStatus: LiveMember['askStatus']) => store.updateAskStatus({ uid: participantId, askStatus });
    show('wait');
    called.set(participantId, extensions._nickname_media_service_);
    store.manyLineOperModel.askStudent++;
    classroomReporter.reportTeacherAskQuestion(store.roomId ?? '');
    const { code, msg } = await live.inviteLinkMic({ inviteeParticipantId: participantId, expiredTime: DAY });
    if (code !== 0) {
      show('disconnect');
      tellRefusal(code, msg);
      return;
    }
    toast(i18n.t('KVT_Liveportal_hasConnecting'));
    clearTimeout(patience.get(participantId));
    const giveUp = () => store.livePortOn.has(participantId) || show('disconnect');
    patience.set(participantId, setTimeout(giveUp, PATIENCE));
  }

  /** A student who was called lacks a device: the tutor decides. */
  async function decide(userId: string, devicetype: number): Promise<void> {
    const name = called.get(userId);
    called.delete(userId);
    const texts = MISSING[devicetype];
    if (name === undefined || !texts) return;
    const canComeUp = devicetype !== BOTH;
    const buttons = { alertConfirm: 'KVT_Liveportal_stuChangeConfirm', alertCancel: 'KVT_Liveportal_stuChangeCancel' };
    const isWanted = await $alertDialog({
      ...buttons,
      alertText: name ? i18n.t(texts[0], [name]) : texts[1],
      needCancel: canComeUp,
      comesByItself: true,
    }).then(
      () => canComeUp,
      () => false,
    );
    if (isWanted) {
      await imHandler.sendCustomMsg({ command: 'forceagree', userId });
      return;
    }
    store.updateAskStatus({ uid: userId, askStatus: 'disconnect' });
    await hangUp([userId]);
  }

  let isDeciding = false;
  watch(
    () => store.missDeviceType.length,
    async () => {
      if (isDeciding) return;
      isDeciding = true;
      for (let notice; (notice = store.missDeviceType.shift()); ) await decide(notice.userid ?? '', notice.devicetype ?? 0);
      isDeciding = false;
    },
  );

  const students = computed(() => [...store.livePortOn.values()]);
  const allMuteAudio = ref(false);
  watch(
    () => students.value.length > 0 && students.value.every(({ micState }) => !micState),
    (areMuted) => (allMuteAudio.value = areMuted),
  );

  /** The room keeps it for students who come up later. */
  async function muteAll(isMuted: boolean): Promise<void> {
    const enableMic = isMuted ? 0 : 1;
    allMuteAudio.value = isMuted;
    if (await isDone(live.muteAll(enableMic, 1))) {
      store.stuAudiomuteallStatus = isMuted;
      await live.businessStatesChanged({ muteAllStatus: enableMic });
    } else allMuteAudio.value = !isMuted;
  }
  // The next one who comes up is to be heard.
  watch(
    () => students.value.length,
    (length) => {
      if (length || !store.stuAudiomuteallStatus) return;
      store.stuAudiomuteallStatus = false;
      void live.businessStatesChanged({ muteAllStatus: 1 });
    },
  );

  return {
    allMuteAudio,
    muteAll,

    toggleMuteAll(): Promise<void> {
      if (!allMuteAudio.value) store.manyLineOperModel.allMuteAudio++;
      return muteAll(!allMuteAudio.value);
    },

    /** The room tells when it is done. */
    toggleMute(userId: string): void {
      const isOn = store.livePortOn.get(userId)?.micState === 1;
      if (isOn) store.manyLineOperModel.muteAudio++;
      void isDone(live.muteRemote(userId, isOn ? 0 : 1));
    },

    hangUp(userId: string): void {
      store.manyLineOperModel.hangup++;
      void hangUp([userId]);
    },

    async hangUpAll(): Promise<void> {
      if (!store.livePortOn.size) return;
      store.manyLineOperModel.allHangup++;
      await hangUp([...store.livePortOn.keys()]);
    },

    /** What can be done about somebody in the list of students. */
    actionsFor(member: LiveMember): MenuEntry[] {
      if (member.askStatus === 'connected') {
        return [{ label: i18n.t('KVT_Liveportal_stopConnection'), icon: 'ic_stop_connect', run: () => hangUp([member.participantId]) }];
      }
      const isDisabled = member.askStatus === 'wait';
      return [{ label: i18n.t('KVT_Liveportal_startConnection'), icon: 'ic_lm', isDisabled, run: () => invite(member) }];
    },

    /** Accepts a raised hand. */
    async handUp({ userId = '', userName = '' }: OrderCommand): Promise<void> {
      called.set(userId, userName);
      const { code, msg } = await live.applyLinkMicAnswer({ applyParticipantId: userId, applyLinkMicResult: true });
      if (code === 0) store.manyLineOperModel.acceptRaiseHand++;
      else tellRefusal(code, msg);
      // It may have gone down meanwhile.
      if (code === 0 || code === LIVE_CODE.FORBIDDEN) store.deleteRaisehandContainer(userId);
    },
  };
}

export type TeacherLinkMic = ReturnType<typeof createTeacherLinkMic>;
