import { reactive, ref, shallowRef } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { Callback, Flag, UserMediaInfo } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { ConferenceConstants } from '../../common/constants';
import { useConferenceStore } from '../store';
import type { Contacts } from './contacts';
import type { People } from './people';
import type { Question } from './question';
import type { Stage } from './stage';

const logger = scopedLogger('hosting', 'conference');

interface Surroundings {
  conference: Conference;
  people: People;
  contacts: Contacts;
  question: Question;
  stage: Stage;
  /** Tells when the computer has no network. What the host wants is tried all the same. */
  checkNetShowTips(kind: typeof ConferenceConstants.CONF_OPERATION_FAILURE): void;
  toast(text: string): void;
}

/** What the host can do. What comes of it the server tells everybody. */
export function createHosting({ conference, people, contacts, question, stage, checkNetShowTips, toast }: Surroundings) {
  const store = useConferenceStore();
  /** Who is to speak in somebody else's place, while the host chooses whose. */
  const targetUser = shallowRef<UserMediaInfo>();
  const isShowReplaceSpeakerWin = ref(false);

  const failed = () => toast(i18n.t('CONFERENCE_MODULE.CONF_OPERATION_FAILURE'));
  /** Takes the server's answer, and tells the host of it. */
  const told = (success?: string): Callback => {
    checkNetShowTips(ConferenceConstants.CONF_OPERATION_FAILURE);
    return ({ code, msg }) => {
      if (code) {
        logger.error('the server refuses:', code, msg);
        failed();
      } else if (success) {
        toast(success);
      }
    };
  };

  /** Only as many can speak as the server allows: true when this one may be asked to. */
  async function canSpeak(user: UserMediaInfo): Promise<boolean> {
    if (user.mediaState) return true;
    if (await question.ask(i18n.t('CONFERENCE_MODULE.CONF_REPALCE_VOICE_FOR_ATTENDEE', [contacts.nameOf(user)]))) {
      targetUser.value = user;
      isShowReplaceSpeakerWin.value = true;
    }
    return false;
  }

  const setRight = ({ userId, deviceId }: UserMediaInfo, mediaState: Flag) =>
    new Promise<boolean>((resolve) => {
      conference.setUserMediaState(userId, deviceId, mediaState, ({ code }) => {
        if (code) logger.error('the right to speak stays as it is:', code);
        resolve(!code);
      });
    });

  return reactive({
    targetUser,
    isShowReplaceSpeakerWin,

    async mute(user: UserMediaInfo): Promise<void> {
      const { userId: targetUserId, deviceId: targetUserDeviceId, mic } = user;
      if (mic || (await canSpeak(user))) conference.mute({ targetUserId, targetUserDeviceId, enableMic: !mic }, told());
    },
    async camera(user: UserMediaInfo): Promise<void> {
      const { userId: targetUserId, deviceId: targetUserDeviceId, camera } = user;
      if (camera || (await canSpeak(user)))
        conference.muteCamera({ targetUserId, targetUserDeviceId, enableCamera: !camera }, told());
    },
    unRaiseHand: ({ userId, deviceId }: UserMediaInfo) => conference.putDownUserHand(userId, deviceId, told()),

    /** One gives the right to speak up for `targetUser`. When that one can't have it, all stays as it was. */
    async replaceSpeaker(speaker: UserMediaInfo): Promise<void> {
      const target = targetUser.value!;
      isShowReplaceSpeakerWin.value = false;
      // Whoever loses the right is silent and unseen, even if they get it back: nobody does for somebody who has left.
      if (people.find(target) && (await setRight(speaker, 0))) {
        if (await setRight(target, 1)) {
          toast(i18n.t('CONFERENCE_MODULE.CONF_HAVE_VOICE', [contacts.nameOf(target)]));
          return;
        }
        await setRight(speaker, 1);
      }
      failed();
    },

    muteAll(enableMic: Flag, allowed: boolean): void {
      const text = enableMic ? 'CONFERENCE_MODULE.CONF_ALL_ASKED_TO_UNMUTE' : 'CONFERENCE_MODULE.CONF_ALL_MUTE';
      conference.mute({ targetUserId: 'all', enableMic, allowed }, told(i18n.t(text)));
    },
    cameraAll: (enableCamera: Flag, allowed: boolean) =>
      conference.muteCamera({ targetUserId: 'all', enableCamera, allowed }, told()),

    lockConference: () => conference.lockConference(!store.inConferenceInfo?.lock, told()),
    openAllShare: (enable: Flag) => conference.enableAllShare(enable, told()),
    extendConference: (minutes: number) => conference.extendConference(minutes, told()),

    transferChairmanTo: ({ userId, deviceId }: UserMediaInfo) =>
      conference.transferChairman(userId, deviceId, told(i18n.t('CONFERENCE_MODULE.CONF_SET_CHAIRMAN_SUCC'))),
    /** Without a device the person goes with all of them. */
    kickOut: (userId: string, deviceId?: string) => conference.kickOutUser(userId, deviceId, told()),
    /** "0" asks this person to share the screen, "1" ends it. */
    inviteParticipantShare({ userId, deviceId }: UserMediaInfo, stop: '0' | '1'): void {
      const answered = told();
      const stopped: Callback = (response) => {
        answered(response);
        if (!response.code) stage.isFullScreen = false;
      };
      if (stop === '1') conference.stopUserShare(userId, deviceId, stopped);
      else conference.inviteUserShare(userId, deviceId, 1, answered);
    },
    /** "1": everybody sees this person large. */
    participantBroadcast: ({ userId, deviceId }: UserMediaInfo, lock: '0' | '1') =>
      conference.lockScreen(userId, deviceId, lock, told()),
  });
}
