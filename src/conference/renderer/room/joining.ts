import { reactive, ref } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { ConfResponse, JoinResult } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import type { ConferenceData } from '../conferenceData';
import { ConferenceErrorCodes, responseHandler } from '../responses';

const logger = scopedLogger('joining', 'conference');

/** Where the dialog before the meeting keeps the chosen camera. */
const CHOSEN_CAMERA = 'videoAudioSelect';

/** By the server's code, where the catalogue's text for it was written for another occasion or has another name. */
const FAILURES: Record<string, string> = {
  [ConferenceErrorCodes.JOIN_ERR_CONF_NOT_EXIT]: 'CONFERENCE_MODULE.CONF_CONFERENCE_NOT_EXIT_TIP',
  [ConferenceErrorCodes.JOIN_ERR_CONF_ALREADY_JOIN]: 'CONFERENCE_MODULE.CONF_JOIN_FAIL_TIP',
  [ConferenceErrorCodes.JOIN_ERR_CONF_ABORT]: 'CONFERENCE_MODULE.CONF_JOIN_FAIL_TIP',
  [ConferenceErrorCodes.JOIN_ERR_CONF_UNABLE_TO_JOIN]: 'CONFERENCE_MODULE.CONF_REFUSED_UNABLE_TO_JOIN',
  [ConferenceErrorCodes.NOT_SUPPORT_MULTI_JOIN]: 'CONFERENCE_MODULE.CONF_JOIN_MORE_DEVICE',
  [ConferenceErrorCodes.CONF_FORCE_UPGRADE_VERSION]: 'CONFERENCE_MODULE.CONF_FORCE_UPGRADE_VERSION',
};

function failureText(code: number | string): string {
  const key = FAILURES[code] ?? `CONFERENCE_MODULE.CONF_ERR_CODE_${code}`;
  return i18n.textOf(key) ?? i18n.t('CONFERENCE_MODULE.CONF_JOIN_FAIL_TIP');
}

interface Surroundings {
  conference: Conference;
  joined(result: JoinResult): void;
  /** The window closes with this text. */
  closeWith(text: string): void;
}

/** The way into the meeting. */
export function createJoining({ conference, joined, closeWith }: Surroundings) {
  /** Covers the page until the meeting is joined. */
  const confLoading = ref(true);

  return reactive({
    confLoading,

    join({ confDetail, userInfo, localMicStatus, localCameraStatus }: ConferenceData): void {
      const { chairmanCode, participantCode, mediaType } = confDetail.conferenceSettings;
      const isHost = userInfo.userId === confDetail.chairmanId;
      conference.join({
        enableMic: localMicStatus,
        enableCamera: mediaType === 0 ? localCameraStatus : 0,
        code: (isHost && chairmanCode) || participantCode,
        conferenceInfo: confDetail,
        cameraId: localStorage.getItem(CHOSEN_CAMERA),
      });
    },

    onJoinConf(notice: ConfResponse<JoinResult>): void {
      const { code, result } = responseHandler('onJoinConf', notice);
      if (!result) {
        closeWith(failureText(code));
        return;
      }
      logger.info('joined', result.conferenceId, 'encrypted:', result.mediaDataEncrypt);
      joined(result);
      confLoading.value = false;
    },
  });
}
