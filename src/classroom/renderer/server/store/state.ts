import type { LiveParticipant } from '@/platform/media/common/lives';
import { RtcProvider, type ValueOf, type WebsocketState } from '../../../common/classroomEnums';
import type { CdnLiveInfo, DiscussionMessage, LiveMember, OrderCommand } from '../../../common/live';
import type { SectionInfo, SeriesInfo } from '../../../common/records';
import type { ClassItem } from '../api/classes';

/** A course that is being prepared; `draftStatu` while the service doesn't have its changes. */
export interface SeriesDraft extends Partial<SeriesInfo> {
  draftStatu?: boolean;
  /** Names a draft that was never saved: milliseconds since 1970. */
  timestamp?: number;
  requestId?: string;
}

/** Who the person is as a tutor. */
const userState = () => ({
  isTeacher: false,
  /** 1: may teach now. */
  teacherEnableStatus: 0,
  csrfToken: '',
  /** The person's part in the open lesson, "creator" or "student". */
  roles: '',
  /** The tutor in the live room, as last seen there. */
  teacherInfo: null as LiveParticipant | null,
});

/** The way to teaching, and what the desk has chosen. */
const applicationState = () => ({
  /** Where the sheet for importing members is, if the service says so. */
  templateUrl: '',
  /** The class that is open now, which tells nothing of what a press was about: by its answer another one may be open. */
  selectClassId: '',
  /** Nobody reads it yet. */
  selectClassInfo: {} as Partial<ClassItem>,
  /** Tells that a class or course is gone. */
  classBoxShow: false,
  breadcrumbList: [] as { path: string; title?: string }[],
  isRealName: false,
  needRealName: false,
  needSignAgreement: false,
  needUploadCertificate: false,
  trialStatus: 0,
  agreementUrl: '',
  agreementList: '' as '' | unknown[],
  isSigned: false,
  /** The open page of the application has photos that nobody else has. */
  hasChosenPhotos: false,
  /** How an applicant can be reached, and their certificates. */
  qualification: {} as { contact?: string; certificatesFileList?: File[] },
  /** The event that goes on with what the application has interrupted. */
  eventBeforeApply: '',
  currentTeacherType: 0,
});

/** Courses, lessons and drafts of the desk. */
const courseState = () => ({
  /** The course that is open now, for which the same holds. */
  currentSeriesId: '',
  currentSeriesInfo: '' as '' | SeriesInfo,
  currentSectionInfo: '' as '' | SectionInfo,
  roleInCurrentSeries: '',
  draftList: [] as SeriesDraft[],
  selectDraftInfo: {} as SeriesDraft,
});

/** How far the opening of a lesson has come, in the desk and in the lesson's window. */
export const componentsStatus = () => ({
  courseStatus: 1,
  isTeacherLive: 0,
  courseId: 0 as number | string,
  /** Nobody reads it yet. */
  isTeacherTryLive: false,
  isStudentLive: false,
  /** Nobody reads it yet. */
  isStudentTryLive: false,
  isTryLive: false,
});

/** A student on the stage. */
export interface StageTile {
  /** The `mediaUid`. */
  streamId: number;
  studentNickName: string;
  micState: number;
  cameraState: number;
}

/** One lesson in its window. */
const liveState = () => ({
  teacherComponentsStatus: componentsStatus(),
  pageSize: 50,
  /** The lesson's own names; nothing after its end. */
  roomId: '' as string | null,
  courseId: '' as string | null,
  liveId: '' as string | null,
  groupId: '' as string | null,
  creatorId: '',
  roomName: '',
  /** Of the lesson that a student attends; times are UTC texts. */
  startCourseInfo: {} as {
    courseType?: number;
    displayCourseId?: string;
    startTime?: string;
    endTime?: string;
    seriesId?: string;
  },
  recordPlayback: false,
  provider: RtcProvider.QUANDOR_RTC as ValueOf<typeof RtcProvider>,
  /** 1 on air, 2 ended, 3 paused. */
  liveCastState: null as number | null,
  endLiveStatus: false,
  endLiveReason: '',
  roomLiveStatus: {} as { disabled?: boolean; startTime?: string | null },
  websocketState: '' as '' | ValueOf<typeof WebsocketState>,
  txQuality: null as number | null,

  /** Discussion. */
  msgContainer: [] as DiscussionMessage[],
  imMessageSuccessList: [] as string[],
  imStatus: false,
  liveTabModle: 'discuss',
  unreadMsgCount: 0,

  /** People. */
  msgStudentList: [] as LiveMember[],
  /** Most members seen at once. */
  totals: 0,
  callRoll: {} as { action?: string; notification?: unknown },
  callRollStatus: 0,
  teacherSeconds: 0,

  /** What was asked for last, by kind. */
  muteContainer: {} as Partial<OrderCommand>,
  raisehandContainer: [] as OrderCommand[],
  /** Nobody reads it yet. */
  streamControlContainer: {} as Partial<OrderCommand>,

  /** This person's devices. */
  mute: true,
  videoMute: true,

  /** The tutor's streams. */
  teacherShowCamera: false,
  teacherActive: false,
  teacherIsInLive: false,
  /** Nobody reads it yet. */
  teacherLoginDevice: 'pc',
  teacherMediaUid: null as number | null,
  /** Nobody reads it yet. */
  teacherPushStreamStatus: {} as { cameraStream?: number; screenStream?: number },
  /** Nobody reads it yet. */
  cdnLivePushInfos: [] as CdnLiveInfo[],
  cdnLivePlayInfos: [] as CdnLiveInfo[],

  /** The shared screen. `shareActive` is false while the tutor shares it. */
  shareActive: true,
  shareMediaUid: null as number | null,
  teacherShareMediaUid: null as number | null,
  studentShareState: false,
  teShareAudio: false,
  screenWidth: 1920,
  screenHeight: 1080,

  /** The students on the stage by their ids, in the order of coming. */
  livePortOn: new Map<string, StageTile>(),
  maxAllowConnections: 8,
  missDeviceType: [] as { type?: number; userid?: string; devicetype?: number }[],
  manyLineOperModel: {
    askStudent: 0,
    raiseHand: 0,
    acceptRaiseHand: 0,
    muteAudio: 0,
    hangup: 0,
    allMuteAudio: 0,
    allHangup: 0,
  },

  /** This student is on the stage. */
  linkMicStatus: false,
  /** The tutor takes this student without a camera or microphone too. */
  forceagreeStatus: false,
  /** No student is to be heard. */
  stuAudiomuteallStatus: false,
});

export const initialState = () => ({
  ...userState(),
  ...applicationState(),
  ...courseState(),
  ...liveState(),
  /** The desk has reached the classroom's server. Nobody reads it yet. */
  isInitClassroom: false,
});

export type ClassroomState = ReturnType<typeof initialState>;
