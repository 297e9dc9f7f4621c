import { reactive, ref } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { ConfResponse, Flag, JoinResult } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import type { ConferenceData } from '../conferenceData';
import { showNote } from '../note';
import { chosenCamera } from '../preview/cameraChoice';
import { ConferenceErrorCodes, responseHandler } from '../responses';

const logger = scopedLogger('joining', 'conference');

/** By the server's code, where the catalogue's text for it was written for another occasion or has another name. */
const FAILURES: Record<string, string> = {
  [ConferenceErrorCodes.JOIN_ERR_CONF_NOT_EXIT]: 'CONFERENCE_MODULE.CONF_CONFERENCE_NOT_EXIT_TIP',
  [ConferenceErrorCodes.JOIN_ERR_CONF_UNABLE_TO_JOIN]: 'CONFERENCE_MODULE.CONF_REFUSED_UNABLE_TO_JOIN',
  [ConferenceErrorCodes.NOT_SUPPORT_MULTI_JOIN]: 'CONFERENCE_MODULE.CONF_JOIN_MORE_DEVICE',
  [ConferenceErrorCodes.CONF_FORCE_UPGRADE_VERSION]: 'CONFERENCE_MODULE.CONF_FORCE_UPGRADE_VERSION',
};

/** Whoever is refused with these can wait for the host, or become it. */
const HOST_WANTED = new Set<number>([
  ConferenceErrorCodes.JOIN_ERR_CONF_WRONG_PASSWORD,
  ConferenceErrorCodes.JOIN_ERR_CONF_NO_CHAIRMAN,
  ConferenceErrorCodes.JOIN_CONF_ADVANCE,
]);

/** Why somebody, or nobody, gets in. */
export function failureText(code: number | string): string {
  const key = FAILURES[code] ?? `CONFERENCE_MODULE.CONF_ERR_CODE_${code}`;
  const text = i18n.textOf(key) ?? i18n.t('CONFERENCE_MODULE.CONF_JOIN_FAIL_TIP');
  // Each language has a mark of its own between number and text.
  return Number(code) === ConferenceErrorCodes.JOIN_ERR_CONF_LOCKED ? text.replace(/^\P{L}+/u, '') : text;
}

interface Surroundings {
  conference: Conference;
  renewToken(): Promise<boolean>;
  joined(result: JoinResult): void;
  /** The window closes, with this text. */
  closeWith(text: string): void;
  close(): void;
}

/** The way into the meeting, and what may stand in it. */
export function createJoining({ conference, renewToken, joined, closeWith, close }: Surroundings) {
  /** Covers the page until the meeting is joined, and while the person leaves it. */
  const confLoading = ref(true);
  const localMicStatus = ref<Flag>(1);
  const localCameraStatus = ref<Flag>(0);
  /** The person can wait for the host, or enter the host's code. */
  const isShowJoinConfWin = ref(false);
  /** A code was wrong. */
  const isShowPwdTips = ref(false);
  const isWaitingRoom = ref(false);
  let data: ConferenceData;
  /** The code that was typed last, and whether joining was tried with a new access token. */
  let code: string | undefined;
  let hasRenewed = false;

  function hide(): void {
    isShowJoinConfWin.value = false;
    isWaitingRoom.value = false;
  }

  /** Without a code that the person has typed, the one that belongs to the meeting serves. */
  function ask(typedCode?: string): void {
    code = typedCode;
    const { confDetail, userInfo } = data;
    const { chairmanCode, participantCode, mediaType } = confDetail.conferenceSettings;
    const isHost = userInfo.userId === confDetail.chairmanId;
    conference.join({
      enableMic: localMicStatus.value,
      enableCamera: mediaType === 0 ? localCameraStatus.value : 0,
      code: typedCode || (isHost && chairmanCode) || participantCode,
      conferenceInfo: confDetail,
      cameraId: chosenCamera(),
    });
  }

  function enter(typedCode?: string): void {
    hide();
    hasRenewed = false;
    ask(typedCode);
  }

  function leave(): void {
    hide();
    conference.leaveConference(false, close);
  }

  async function onAgreeJoinConf({ agree }: { agree: boolean }): Promise<void> {
    if (agree) return enter();
    hide();
    await showNote(i18n.t('CONFERENCE_MODULE.CONF_REMOVE_FROM_WAITING_ROOM'));
    leave();
  }

  async function joinAnew(notice: ConfResponse<JoinResult>): Promise<void> {
    hasRenewed = true;
    if (await renewToken()) ask(code);
    else onJoinConf(notice);
  }

  function onJoinConf(notice: ConfResponse<JoinResult>): void {
    const { code: outcome, result } = responseHandler('onJoinConf', notice);
    const isWrongCode = Number(outcome) === ConferenceErrorCodes.JOIN_ERR_CONF_WRONG_PASSWORD;
    if (result) {
      logger.info('joined', result.conferenceId, 'encrypted:', result.mediaDataEncrypt);
      hide();
      joined(result);
      confLoading.value = false;
    } else if (outcome === ConferenceErrorCodes.CONF_HTTP_STATUS_401 && !hasRenewed) {
      void joinAnew(notice);
    } else if (HOST_WANTED.has(Number(outcome))) {
      // Whoever waits already has made the choice.
      if (isWaitingRoom.value && !isWrongCode) return;
      hide();
      isShowPwdTips.value ||= isWrongCode;
      isShowJoinConfWin.value = true;
    } else {
      closeWith(failureText(outcome));
    }
  }

  return reactive({
    confLoading,
    localMicStatus,
    localCameraStatus,
    isShowJoinConfWin,
    isShowPwdTips,
    isWaitingRoom,
    enter,
    /** There is nothing to wait for any more. */
    hide,
    /** The person waits no longer. */
    leave,

    join(given: ConferenceData): void {
      data = given;
      localMicStatus.value = data.localMicStatus;
      localCameraStatus.value = data.localCameraStatus;
      enter();
    },

    waitForHost(): void {
      isShowJoinConfWin.value = false;
      isWaitingRoom.value = true;
      // Nobody hears of the host after a wrong code.
      if (isShowPwdTips.value) ask();
    },

    /** Registers what concerns joining. */
    follow(): void {
      conference.onJoinConf(onJoinConf);
      conference.onJoinWaitingRoom(() => (isWaitingRoom.value = true));
      conference.onAgreeJoinConf((answer) => void onAgreeJoinConf(answer));
      conference.onChairmanJoin(() => enter());
    },
  });
}
