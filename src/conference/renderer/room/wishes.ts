/*
 * Carries requests between host and participant in a running meeting, in both directions. Events
 * from the conference client either switch the person's own microphone or camera directly or first
 * put a question to them, whose answer switches the device, starts sharing or sends a refusal to
 * the hosts. Refusals travel as JSON app data, and the same module recognises those that arrive
 * and shows them as a toast. The person's role and device states are read afresh from `people` at
 * each event. Nothing is listened to until `follow()` has run.
 */
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { Callback, Flag } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { toast as kitToast } from '@/ui/toast';
import { ConferenceConstants } from '../../common/constants';
import { ConferenceErrorCodes } from '../responses';
import { useConferenceStore } from '../store';
import type { Contacts } from './contacts';
import type { OwnDevices } from './ownDevices';
import type { People } from './people';
import type { Question } from './question';
import type { Sharing } from './sharing';

const logger = scopedLogger('wishes', 'conference');

const { CONF_NOTIFY_BE_CLOSED, CONF_NOTIFY_BE_INVITE_OPEN, CONF_NOTIFY_All_OPEN_OR_CLOSE, CONF_NOFITY_APP_DATA } = ConferenceConstants;

type Kind = (typeof CONF_NOFITY_APP_DATA)[keyof typeof CONF_NOFITY_APP_DATA];

/** Whether this is the text with which somebody declines a wish of the host. */
function isRefusal(data: string): boolean {
  try {
    // `Object()` keeps valid JSON such as `null` or `7` from failing here: both give an undefined
    // `type`. Malformed text throws and counts as no refusal.
    const { type } = Object(JSON.parse(data)) as { type?: unknown };
    return Object.values<unknown>(CONF_NOFITY_APP_DATA).includes(type);
  } catch {
    return false;
  }
}

interface Surroundings {
  conference: Conference;
  people: People;
  contacts: Contacts;
  devices: OwnDevices;
  question: Question;
  sharing: Sharing;
  /** Tells when the computer has no network. */
  checkNetShowTips(): void;
  toast(text: string): void;
}

/** What the host wants of this person, and this person of the host. */
export function createWishes({ conference, people, contacts, devices, question, sharing, checkNetShowTips, toast }: Surroundings) {
  // Needs an active Pinia, so `createWishes` has to run after Pinia is set up.
  const store = useConferenceStore();
  // False as well while there is no local record, so nobody is treated as a guest before their
  // role is known.
  const isGuest = () => people.localUserMediaInfo?.role === 0;

  function decline(type: Kind): void {
    const { userId, deviceId } = people.localUserMediaInfo!;
    // Every user with a non-zero role is addressed, each by user and device.
    const hosts = people.originUserList.filter(({ role }) => role).map((host) => ({ userId: host.userId, deviceId: host.deviceId }));
    conference.notifyAppData(hosts, JSON.stringify({ type, userId, deviceId }), ({ code }) => logger.info('declined', type, code));
  }

  // `turn` holds the bare function, later called without `devices` as its `this`.
  const invitations = {
    mic: { text: 'CONFERENCE_MODULE.CONF_UERENCE_CHAIRMAN_APPLY_OPEN_MIC', type: CONF_NOFITY_APP_DATA.MIC, turn: devices.muteself },
    camera: {
      text: 'CONFERENCE_MODULE.CONF_UERENCE_CHAIRMAN_APPLY_OPEN_CAMERA',
      type: CONF_NOFITY_APP_DATA.CAMERA,
      turn: devices.cameraself,
    },
  };

  /** The host would like to hear, or see, this person. */
  async function invite(device: keyof typeof invitations): Promise<void> {
    // A device that is already on needs no question.
    if (!isGuest() || people.localUserMediaInfo?.[device]) return;
    const { text, type, turn } = invitations[device];
    const agrees = await question.ask(i18n.t(text));
    // An answer that is neither yes nor no sends nothing. The role is checked again because it may
    // have changed while the question was open.
    if (agrees) turn(1, CONF_NOTIFY_BE_INVITE_OPEN);
    else if (agrees === false && isGuest()) decline(type);
  }

  return {
    /** Up, or down again. */
    clickRaiseHand(): void {
      checkNetShowTips();
      const raiseHands: Flag = people.localUserMediaInfo?.raiseHands ? 0 : 1;
      // Chosen before the request, so the toast matches what was asked for: a raised hand (1) asks
      // for 0 and gets the hands-down text.
      const success = raiseHands ? 'CONFERENCE_MODULE.CONF_HANDS_UP_TIPS' : 'CONFERENCE_MODULE.CONF_HANDS_DOWN_TIPS';
      conference.raiseHand(raiseHands, ({ code }) => {
        if (code) logger.error('the hand stays as it is:', code);
        toast(i18n.t(code ? 'CONFERENCE_MODULE.CONF_OPERATION_FAILURE' : success));
      });
    },

    /** Becomes host with the host's code. */
    applyChairman(chairmanCode: string): void {
      const answered: Callback = ({ code }) => {
        if (!code) kitToast(i18n.t('CONFERENCE_MODULE.CONF_REQUEST_CHAIRMAN_SUCCESS'), 'success');
        else if (code === ConferenceErrorCodes.JOIN_ERR_CONF_WRONG_PASSWORD)
          kitToast(i18n.t('CONFERENCE_MODULE.CONF_WRONG_CHAIRMAN_PWD'), 'warning');
        else kitToast(i18n.t('CONFERENCE_MODULE.CONF_APPLY_CHAIRMAN_FAILED'), 'warning');
      };
      // Somebody else may have been faster.
      conference.queryInConfernceInfo(({ code, msg, result }) => {
        // The code is sent on just when the query reports an empty `chairmanId`. If there is a
        // host already, the query itself succeeded with code 0, which `answered` would show as
        // success; the 403 code turns it into a failure.
        if (result?.inConferenceInfo.chairmanId === '') conference.applyChairman(chairmanCode, answered);
        else answered({ code: code || ConferenceErrorCodes.CONF_HTTP_STATUS_403, msg });
      });
    },

    follow(): void {
      // Switching off happens without asking; switching on needs the person's consent.
      conference.onMuteUser(({ enableMic }) => {
        if (enableMic) void invite('mic');
        else devices.muteself(0, CONF_NOTIFY_BE_CLOSED);
      });
      conference.onOpenUserCamera(({ enableCamera }) => {
        if (enableCamera) void invite('camera');
        else devices.cameraself(0, CONF_NOTIFY_BE_CLOSED);
      });
      conference.onAllMute(({ enableMic, allowed }) => {
        // Stores whether the microphone may be used, not whether it is on: `enableMic` 0 with
        // `allowed` 1 stores 1, yet guests are still muted below.
        store.setInConferenceInfo({ enableMic: enableMic || allowed });
        if (!enableMic && isGuest()) devices.muteself(0, CONF_NOTIFY_All_OPEN_OR_CLOSE);
        else if (enableMic && people.localUserMediaInfo?.mediaState) void invite('mic');
      });
      conference.onOpenAllCamera(({ enableCamera, allowed }) => {
        store.setInConferenceInfo({ enableCamera: enableCamera || allowed });
        if (!enableCamera && isGuest()) devices.cameraself(0, CONF_NOTIFY_All_OPEN_OR_CLOSE);
        else if (enableCamera && people.localUserMediaInfo?.mediaState) void invite('camera');
      });
      conference.onChangeMediaState(({ mediaState }) => {
        if (mediaState) return;
        // Losing the media state switches both devices off; regaining it doesn't switch them on
        // again.
        devices.cameraself(0);
        devices.muteself(0);
      });
      conference.onInviteShare(async () => {
        if (people.localUserMediaInfo?.shareState) return;
        const agrees = await question.ask(i18n.t('CONFERENCE_MODULE.CONF_HOST_SHARE_SCREEN_INVITE'));
        if (agrees) sharing.ask();
        else if (agrees === false) decline(CONF_NOFITY_APP_DATA.INVITATION);
      });
      conference.onUserPutDown(() => toast(i18n.t('CONFERENCE_MODULE.CONF_HANDS_DOWN_TIPS')));
      conference.onNotifyAppData(({ data, ...sender }) => {
        const user = people.find(sender);
        // Other app data, and refusals from senders not found in `people`, are passed over
        // silently.
        if (user && isRefusal(data)) toast(i18n.t('CONFERENCE_MODULE.CONF_REJECTED_INVITATION', [contacts.nameOf(user)]));
      });
    },
  };
}
