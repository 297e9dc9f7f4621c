import { computed, inject, provide, type InjectionKey } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { CONNECTION_STATE, END_REASON } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { ConferenceConstants } from '../../common/constants';
import { shareProfileOf } from '../confConfig';
import type { ConferenceData } from '../conferenceData';
import { ConferenceErrorCodes } from '../responses';
import { useConferenceStore } from '../store';
import { createAnnotation } from './annotation';
import { createAnnouncements } from './announcements';
import { createContacts } from './contacts';
import type { Effects } from './effects';
import { createHosting } from './hosting';
import { createJoining } from './joining';
import { createLeaving, type CloseWindow } from './leaving';
import { createOwnDevices } from './ownDevices';
import { createNetQuality } from './netQuality';
import { createPeople } from './people';
import { createQuestion } from './question';
import { createSharing, type Windows } from './sharing';
import { createSpeakers } from './speakers';
import { createStage } from './stage';
import { createToast } from './toast';
import { createWaitingList } from './waitingList';
import { createWishes } from './wishes';

const logger = scopedLogger('room', 'conference');

/** The last try to get a lost line back. */
const LAST_TRY = 6;

/** How cameras are shown that tell how they are held, by their rotation. */
const MODES: Record<number, number> = { 0: 0, 180: 0, 270: 1 };

interface RoomParts {
  conference: Conference;
  close: CloseWindow;
  /** Whether the system has a network. */
  isOnline(): boolean;
  /** Fetches a new access token, which reaches the meeting by itself. False: there is none. */
  renewToken(): Promise<boolean>;
  /** Makes the meeting client module ready for the person. */
  introduce(userInfo: ConferenceData['userInfo']): void;
  effects: Effects;
  windows: Windows;
}

/** One stay in a meeting, as its page shows it. */
export function createRoom({ conference, close, isOnline, renewToken, introduce, effects, windows }: RoomParts) {
  const store = useConferenceStore();
  const toast = createToast();
  const people = createPeople(conference);
  const stage = createStage(conference, people);
  const speakers = createSpeakers(conference);
  const netQuality = createNetQuality(conference, people);
  const contacts = createContacts();

  const isJoined = () => store.inConferenceInfo !== undefined;
  const sharing = createSharing({ conference, people, windows, isOnline, toast: toast.show });
  const annotation = createAnnotation({
    conference,
    people,
    windows,
    sharedPlace: () => sharing.shareScreenId,
    setFullScreen: (on) => (stage.isFullScreen = on),
    toast: toast.show,
  });
  const leaving = createLeaving({
    conference,
    close,
    isOnline,
    isJoined,
    left() {
      sharing.end();
      people.leave();
    },
    toast: toast.show,
  });
  const joining = createJoining({
    conference,
    renewToken,
    closeWith: leaving.closeWith,
    close: () => close(ConferenceConstants.CLOSE_WIN_TYPE_DIRECTLY),
    joined(result) {
      store.setInConferenceInfo(result);
      people.refresh();
      waitingList.refresh();
      speakers.enable();
    },
  });
  const waitingList = createWaitingList(conference, toast.show);

  /** Tells when the computer has no network. What the person wants is tried all the same. */
  function checkNetShowTips(kind?: typeof ConferenceConstants.CONF_OPERATION_FAILURE): void {
    if (isOnline()) return;
    toast.show(i18n.t(kind === undefined ? 'CONFERENCE_MODULE.CONF_NETWORR_ERR' : 'CONFERENCE_MODULE.CONF_OPERATION_FAILURE'));
  }
  const devices = createOwnDevices({
    conference,
    people,
    checkNetShowTips,
    toast: toast.show,
  });
  const question = createQuestion();
  const host = { conference, people, contacts, question, devices, stage, sharing, exit: leaving.exit, checkNetShowTips, toast: toast.show };
  const hosting = createHosting(host);
  const wishes = createWishes(host);
  const announcements = createAnnouncements(host);

  function listen(): void {
    people.follow();
    waitingList.follow();
    joining.follow();
    devices.follow();
    wishes.follow();
    announcements.follow();
    sharing.follow();
    annotation.follow();
    conference.onLeaveConf((reason) => {
      joining.hide();
      leaving.exit(reason);
    });
    conference.onStateChange((state) => {
      logger.info('connection state', state);
      if (state === CONNECTION_STATE.MEDIA_UNLINKED) netQuality.clear();
      if (state === CONNECTION_STATE.CLOSED) leaving.exit(END_REASON.NETWORK);
    });
    conference.onWsReconnecting((attempt) => {
      logger.info('try', attempt, 'to reconnect has failed');
      if (attempt >= LAST_TRY) leaving.exit(END_REASON.NETWORK);
    });
    conference.onWsReconnected(() => logger.info('reconnected'));
    conference.onServiceTokenExpired(() => void renewToken());
    conference.onRtcInit(followMedia);
    conference.onNetWorkError(() => logger.info('the network is lost'));
  }

  function followMedia(): void {
    speakers.follow();
    netQuality.follow();
    conference.onVideoSizeChanged(({ uid, width, height, rotation }) => {
      // Nobody's screen loses its edges.
      if (people.originUserList.some(({ shareMediaUid }) => shareMediaUid === String(uid))) return;
      // Wide pictures fill their place, others are shown whole.
      const mode = store.inConferenceInfo?.mediaProvider ? Number(width <= height) : MODES[rotation];
      if (mode !== undefined) conference.setupViewContentMode(uid, mode);
    });
  }

  return {
    conference,
    toast,
    people,
    waitingList,
    stage,
    speakers,
    netQuality,
    contacts,
    leaving,
    joining,
    devices,
    question,
    hosting,
    wishes,
    sharing,
    annotation,
    windows,
    effects,
    /** Guests wait until the host lets them in. */
    hasWaitingRoom: computed(() => store.conferenceInfo?.conferenceSettings.waitingRoomState === 1),
    /** People can be seen, too. */
    hasVideo: computed(() => store.conferenceInfo?.conferenceSettings.mediaType === 0),

    /** Joins the meeting that the main window has handed over, as JSON. */
    start(text: string | undefined): void {
      if (!text) {
        logger.error('nothing is known of the meeting');
        leaving.closeWith(i18n.t('CONFERENCE_MODULE.CONF_JOIN_FAIL_TIP'));
        return;
      }
      const data = JSON.parse(text) as ConferenceData;
      const { confDetail, userInfo, confConfig } = data;
      if (!confDetail?.conferenceSettings || !confDetail.chairmanId) {
        logger.error('the meeting has no settings or no host');
        leaving.closeWith();
        return;
      }
      store.setUserInfo(userInfo);
      store.setConferenceInfo(confDetail);
      introduce(userInfo);
      sharing.setProfile(shareProfileOf(confConfig));
      if (confDetail.conferenceSettings.mediaType === 0) void effects.initBackgroundBlur(userInfo.userId ?? '');
      listen();
      joining.join(data);
    },

    /** Names the person otherwise in this meeting. */
    editNickName(name: string): void {
      checkNetShowTips(ConferenceConstants.CONF_OPERATION_FAILURE);
      conference.changeNickName(name, ({ code }) => {
        if (!code) return conference.setNickname(name);
        logger.error('the name stays:', code);
        const isRefused = code === ConferenceErrorCodes.CONF_ERR_TOPIC_RICK_CONTROL;
        toast.show(i18n.t(isRefused ? 'CONFERENCE_MODULE.CONF_NAME_REFUSED' : 'CONFERENCE_MODULE.CONF_OPERATION_FAILURE'));
      });
    },
  };
}

export type Room = ReturnType<typeof createRoom>;

const ROOM: InjectionKey<Room> = Symbol('meeting room');

/** For the page; its components `useRoom`. */
export const provideRoom = (room: Room) => provide(ROOM, room);
export const useRoom = () => inject(ROOM)!;
