import { LESSON_STATUS } from '@/classroom/common/records';
import { isNewer } from '@/common/isNewer';
import type { LiveJoinRequest, LiveLineNotice } from '@/platform/media/common/liveLine';
import { LIVE_CODE, LIVE_ROLE, type LiveParticipant } from '@/platform/media/common/lives';
import { REPLACED } from '@/platform/media/common/roomLine';
import { portraitAddress } from '../account/portrait';
import { flag, number, text, WrongRequest } from '../checks';
import { hasRoom, mayTeach } from '../classroom/admission';
import { isOver, type School } from '../classroom/school';
import type { ServiceContext } from '../context';
import type { Account } from '../record';
import { Refusal } from '../refusal';
import type { Lives } from './lives';
import type { Line, Place, Room } from './room';

const { NO_ROOM, OTHER_DEVICE_YIELDS, CLIENT_TOO_OLD } = LIVE_CODE;

const LOWEST_VERSION = '1.0';

export interface Guest {
  room: Room;
  place: Place;
  /** The live server's address, as this client reaches it. */
  server: string;
}

interface Newcomer extends Pick<Guest, 'room' | 'server'> {
  account: Account;
  line: Line;
  request: Partial<LiveJoinRequest>;
}

/** Lets into lessons whom the school lets in, over a new line. */
export class Entrance {
  constructor(
    private readonly context: ServiceContext,
    private readonly school: School,
    private readonly lives: Lives,
  ) {}

  join({ request, line, account, server }: Omit<Newcomer, 'room'>): Guest {
    if (this.lives.isCut(account.id)) throw new WrongRequest('The line is cut');
    const { lessons, courses } = this.school;
    const lesson = lessons.ofRoom(text(request.liveRoomId));
    const course = lesson && courses.get(lesson.courseId);
    const teaches = request.businessRole === LIVE_ROLE.ANCHOR;
    const isWelcome = course && (teaches ? mayTeach(this.school, course, account.id) : courses.isFor(course, account.id));
    if (!isWelcome) throw new Refusal(NO_ROOM, 'There is no such lesson for this user');
    const room = this.lives.open(lesson.roomId);
    const newcomer = { account, room, server, line, request };
    if (request.mediaUid !== undefined) return this.#comeBack(newcomer, number(request.mediaUid));

    if (isNewer(LOWEST_VERSION, text(request.version))) throw new Refusal(CLIENT_TOO_OLD, 'The client is too old');
    if (isOver(lesson) || !hasRoom(this.school, course, lesson, account.id)) {
      throw new Refusal(NO_ROOM, 'The lesson is over or full');
    }
    const { tutor } = room;
    if (teaches && tutor && tutor.participant.participantId !== account.id) {
      if (!tutor.isAway) throw new Refusal(NO_ROOM, 'Somebody else teaches just now');
      room.remove(tutor);
    }
    const guest = this.#enter(newcomer);
    lessons.attend(lesson.id, account.id);
    if (teaches) lessons.setLiveStatus(lesson.id, LESSON_STATUS.IN_PROGRESS);
    return guest;
  }

  #comeBack({ account, room, server, line, request }: Newcomer, uid: number): Guest {
    const place = room.place(uid);
    // As a tutor or as a student: that is what the school was asked about.
    const isSame = place?.participant.participantId === account.id && place.isTutor === (request.businessRole === LIVE_ROLE.ANCHOR);
    if (isSame) {
      room.resume(place, line, number(request.heard ?? 0));
      room.changeDevices(place, devicesOf(request));
      return { room, place, server };
    }
    const other = room.ofUser(account.id);
    if (other) line.notify(kickOff(other));
    else room.tellEnd(line);
    throw new Refusal(NO_ROOM, 'The place is not kept any more');
  }

  #enter({ account, room, server, line, request }: Newcomer): Guest {
    const deviceId = text(request.deviceId);
    const device = { deviceType: text(request.deviceType), terminalType: text(request.terminalType) };
    const earlier = room.ofUser(account.id);
    const isOther = earlier?.participant.deviceId !== deviceId;
    // Who has lost the connection may come back from any device.
    if (earlier?.line && isOther && !request.forceJoin) {
      throw new Refusal(OTHER_DEVICE_YIELDS, JSON.stringify(earlier.device));
    }
    const person = {
      ...devicesOf(request),
      participantId: account.id,
      deviceId,
      businessRole: request.businessRole === LIVE_ROLE.ANCHOR ? LIVE_ROLE.ANCHOR : LIVE_ROLE.CDN_AUDIENCE,
      mediaRole: 0,
      extensions: profileOf(this.context, account),
    };
    if (earlier) room.remove(earlier, isOther);
    const place = room.add(person, device, line);
    if (isOther) earlier?.line?.notify(kickOff(place));
    earlier?.line?.close(REPLACED);
    return { room, place, server };
  }
}

export const profileOf = (context: ServiceContext, { id, nickname }: Account): LiveParticipant['extensions'] => ({
  _nickname_media_service_: nickname,
  _imageUrl_media_service_: portraitAddress(context, id),
});

const devicesOf = ({ mic, camera }: Partial<LiveJoinRequest>) => ({ micState: flag(mic), cameraState: flag(camera) });

const kickOff = ({ participant: { participantId }, device: { deviceType } }: Place): LiveLineNotice => [
  'onKickOffNotify',
  { kickOffCode: 5, fromUserDevice: { participantId, deviceType } },
];
