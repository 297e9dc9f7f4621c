/*
 * Decides who is on the stage of a live room, and tells the room about each change. An accepted
 * hand or an accepted invitation puts a student in `welcome`, and only from there can `enter`
 * bring them up. Coming and going both run through `#setRole`, which changes the participant,
 * saves it and sends out the new state. The lists of `Callers` are saved at each change and loaded
 * again with the room, while the timers of those hung up live in memory. The handlers at the end
 * check the values of a request and call the stage.
 */
import { LIVE_CODE, LIVE_ROLE, type LiveParticipant, type LiveRole } from '@/platform/media/common/lives';
import type { StageRequests } from '@/platform/media/common/stage';
import { flag, number, text, texts } from '../checks';
import { Refusal } from '../refusal';
import { asTutor, DONE, type Handlers } from './handling';
import type { Guest } from './joining';
import type { LiveRecord } from './record';
import type { Place, Room } from './room';

/**
 * The tutor doesn't count, so nine people can be up at once.
 */
const MOST_STUDENTS = 8;
/** Milliseconds in which whoever is hung up may go by themselves. */
const TIME_TO_GO = 3_000;
const LONGEST_SIGNAL = 64_000;

/** By `mediaUid`: who has a raised hand, who is invited, and who may come up. */
export type Callers = Record<'hands' | 'invited' | 'welcome', number[]>;

type Devices = Pick<LiveParticipant, 'micState' | 'cameraState'>;

/**
 * The role is the only mark of being up. No list of the stage is kept beside it that could differ.
 */
const isStudentUp = ({ participant }: Place) => participant.businessRole === LIVE_ROLE.RTC_AUDIENCE;
const isUp = (place: Place) => place.isTutor || isStudentUp(place);
const refusal = (reason: string) => new Refusal(LIVE_CODE.FORBIDDEN, reason);

/** Lets students onto a room's stage whom its tutor has called. Without the tutor it is empty. */
export class Stage {
  readonly #callers: Callers;
  /**
   * Timers of students who were hung up and are still there.
   */
  readonly #going = new Map<Place, NodeJS.Timeout>();

  constructor(
    private readonly room: Room,
    private readonly record: LiveRecord,
  ) {
    this.#callers = record.callers(room.id) ?? { hands: [], invited: [], welcome: [] };
  }

  raiseHand(place: Place): void {
    if (isUp(place) || !this.room.live || this.room.isOver) throw refusal('There is no stage to come to');
    // Raising a hand twice leaves one entry, moved to the end, and shows the hand again.
    this.#note('hands', place);
    this.#showHand(place);
  }

  lowerHand(place: Place): void {
    // The tutor hears of it only if there was a hand, so `enter` can call this for anybody.
    if (this.#strike('hands', place)) this.#hideHand(place);
  }

  answerHand(userId: string, applyLinkMicResult: boolean): void {
    const place = this.#find(userId);
    if (!this.#hasHandUp(place)) throw refusal('There is no such hand');
    if (applyLinkMicResult) {
      // Checked before the hand is struck: with a full stage the refusal leaves it up, to be
      // accepted later. Declining needs no space.
      this.#checkSpace();
      this.#note('welcome', place);
    }
    this.#strike('hands', place);
    place.hear(['onApplyLinkMicResultNotify', { applyLinkMicResult }]);
  }

  invite(userId: string, tutor: Place): void {
    const place = this.#find(userId);
    if (isUp(place)) throw refusal('They are on the stage');
    this.#checkSpace();
    this.#note('invited', place);
    place.hear(['onInviteLinkMicNotify', { inviterParticipant: tutor.participant }]);
  }

  answerInvitation(place: Place, accepts: boolean): void {
    // Striking it uses the invitation up, so a second answer is refused.
    if (!this.#strike('invited', place)) throw refusal('There is no invitation');
    if (accepts) this.#note('welcome', place);
    this.room.tutor?.hear(['onInviteLinkMicResultNotify', {}]);
  }

  /** `devices`: those that are about to be on. */
  enter(place: Place, devices: Devices): void {
    const { tutor } = this.room;
    // A tutor who is away counts as none here, even if the place is still kept.
    if (!tutor || tutor.isAway || !this.#callers.welcome.includes(place.uid)) throw refusal('Nobody has called them');
    // Space is checked again, since others may have come up after this student was called. A
    // refusal here leaves them in `welcome`.
    this.#checkSpace();
    // Must come before `forget`, which strikes the hand silently. In the other order the tutor
    // would go on seeing the hand of an invited student.
    this.lowerHand(place);
    this.forget(place);
    this.#setRole(place, LIVE_ROLE.RTC_AUDIENCE, devices);
  }

  leave(place: Place): void {
    // Otherwise a student who goes and is called up again within the three seconds would be taken
    // down by the old timer.
    clearTimeout(this.#going.get(place));
    this.#going.delete(place);
    // Does nothing for the tutor or for anybody in the audience, so it can be called more than
    // once without a second notice.
    if (isStudentUp(place)) this.#setRole(place, LIVE_ROLE.CDN_AUDIENCE, { micState: 0, cameraState: 0 });
  }

  /** Those who aren't there yet may not come any more. */
  hangUp(userIds: string[]): void {
    for (const place of this.room.places) {
      if (!userIds.includes(place.participant.participantId)) continue;
      // Struck before the check below, as the permission must go whether or not the student is up.
      const isExpected = this.#strike('welcome', place);
      if (isExpected || isStudentUp(place)) place.hear(['onAbortLinkMicNotify', {}]);
      if (!isStudentUp(place)) continue;
      // Hanging up again starts the time anew and leaves no earlier timer running.
      clearTimeout(this.#going.get(place));
      this.#going.set(place, setTimeout(() => this.leave(place), TIME_TO_GO));
    }
  }

  mute(userId: string, enableMic: boolean): void {
    this.#find(userId).hear(['onControlParticipantMicNotify', { enableMic: flag(enableMic) }]);
  }

  /** What is lost with a line is made up for by the pages. */
  pass(from: Place, to: number, signal: string): void {
    // Both must be on the stage. Anything else is dropped without an error, as one of them may
    // just have left.
    const place = this.room.place(to);
    if (place && isUp(place) && isUp(from)) place.line?.notify(['signal', { from: from.uid, signal }]);
  }

  /** A tutor who comes anew finds the raised hands. */
  greet(): void {
    for (const place of this.room.places) if (!place.isAway && this.#hasHandUp(place)) this.#showHand(place);
  }

  /** They have left the room, or their connection is lost. Their hand stays up for when they are back, and whoever was called still is. */
  lose(place: Place): void {
    // The lists stay as they are, so hands are still there for the tutor's return.
    if (place.isTutor) this.clear();
    // Taken from the tutor's view only; the entry remains for `comeBack`.
    if (this.#hasHandUp(place)) this.#hideHand(place);
    this.leave(place);
  }

  /** Their connection is there again. */
  comeBack(place: Place): void {
    if (this.#hasHandUp(place)) this.#showHand(place);
  }

  /** They won't be back, or have come up. */
  forget(place: Place): void {
    // The tutor isn't told here. Where that is needed, `lowerHand` goes first.
    for (const list of ['hands', 'invited', 'welcome'] as const) this.#strike(list, place);
  }

  clear(): void {
    // Leaving changes a role and not the list of places, so the loop can run over it directly.
    for (const place of this.room.places) this.leave(place);
  }

  /** The service ends. */
  stop(): void {
    for (const timer of this.#going.values()) clearTimeout(timer);
  }

  #find(userId: string): Place {
    // Used for accepting, inviting and muting, which need somebody who is there. `hangUp` does
    // without it and so also reaches those who are away.
    const place = this.room.ofUser(userId);
    if (!place || place.isAway) throw refusal('They are not in the lesson');
    return place;
  }

  #checkSpace(): void {
    // With seven up there is space for one more; with eight the limit goes out as JSON in the
    // message.
    if (this.room.places.filter(isStudentUp).length < MOST_STUDENTS) return;
    throw new Refusal(LIVE_CODE.STAGE_FULL, JSON.stringify({ maxLinkMicLimit: MOST_STUDENTS }));
  }

  #setRole(place: Place, businessRole: LiveRole, devices: Devices): void {
    const { participant } = place;
    // Changes the participant itself, so the filter below already sees the new role.
    Object.assign(participant, { businessRole, ...devices });
    this.record.changePlace(participant);

    const people = this.room.places.filter(isUp);
    // Whoever has just left isn't among `people` but must hear it too; the set keeps somebody who
    // has just come from hearing it twice. If 5 leaves a stage of 1, 5 and 6, then 1, 6 and 5 are
    // told [1, 6].
    for (const each of new Set([...people, place])) each.hear(['stage', { uids: people.map(({ uid }) => uid) }]);
    const { participantId, mediaUid, extensions } = participant;
    const who = { linkMicParticipantId: participantId, nickname: extensions._nickname_media_service_, mediaUid };
    // This goes to the room and not just to the stage. The result is read from the new role: 1
    // after coming up, 0 after leaving.
    this.room.tell(['onReportLinkMicStatusNotify', { ...who, ...devices, linkMicResult: flag(isStudentUp(place)) }]);
  }

  #hasHandUp({ uid }: Place): boolean {
    return this.#callers.hands.includes(uid);
  }

  #showHand({ participant }: Place): void {
    this.room.tutor?.hear(['onApplyLinkMicNotify', { applyParticipant: participant }]);
  }

  #hideHand({ participant }: Place): void {
    this.room.tutor?.hear(['onCancelApplyLinkMicNotify', { applyParticipant: participant }]);
  }

  #note(list: keyof Callers, place: Place): void {
    // Struck first, so that nobody is in a list twice. A single `#strike` then removes them for
    // good.
    this.#strike(list, place);
    this.#callers[list].push(place.uid);
    this.record.saveCallers(this.room.id, this.#callers);
  }

  /** Answers whether they were in the list. */
  #strike(list: keyof Callers, { uid }: Place): boolean {
    const at = this.#callers[list].indexOf(uid);
    // Without this, `splice` would take -1 as the last entry and remove somebody else.
    if (at === -1) return false;
    this.#callers[list].splice(at, 1);
    this.record.saveCallers(this.room.id, this.#callers);
    return true;
  }
}

/**
 * Wraps a handler that has nothing to answer. A refusal thrown inside passes through, so `DONE` is
 * given only when the step has worked.
 */
const asAnybody =
  <Request>(handler: (guest: Guest, request: Request) => void) =>
  (guest: Guest, request: Request) => {
    handler(guest, request);
    return DONE;
  };

/**
 * What students ask for goes through `asAnybody`, and the stage itself checks whether it is
 * allowed; what only the tutor may do goes through `asTutor`. Answers are compared with `true`, so
 * a missing or odd value counts as a no.
 */
export const stageHandlers: Handlers<keyof StageRequests> = {
  applyLinkMic: asAnybody(({ room, place }) => room.stage.raiseHand(place)),
  cancelApplyLinkMic: asAnybody(({ room, place }) => room.stage.lowerHand(place)),
  inviteLinkMicAnswer: asAnybody(({ room, place }, request) =>
    room.stage.answerInvitation(place, request.inviteLinkMicResult === true),
  ),
  startLinkMic: asAnybody(({ room, place }, { enableMic, enableCamera }) =>
    room.stage.enter(place, { micState: flag(enableMic), cameraState: flag(enableCamera) }),
  ),
  stopLinkMic: asAnybody(({ room, place }) => room.stage.leave(place)),
  signal: asAnybody(({ room, place }, { to, signal }) => room.stage.pass(place, number(to), text(signal, LONGEST_SIGNAL))),

  applyLinkMicAnswer: asTutor(({ room }, { applyParticipantId, applyLinkMicResult }) =>
    room.stage.answerHand(text(applyParticipantId), applyLinkMicResult === true),
  ),
  inviteLinkMic: asTutor(({ room, place }, { inviteeParticipantId }) => room.stage.invite(text(inviteeParticipantId), place)),
  abortLinkMic: asTutor(({ room }, { linkMicParticipantIds }) => room.stage.hangUp(texts(linkMicParticipantIds))),
  muteAll: asTutor(({ room, place }, { enableMic }) => room.tell(['onControlLiveMicNotify', { enableMic: flag(enableMic) }], place)),
  muteRemote: asTutor(({ room }, { targetParticipantId, enableMic }) => room.stage.mute(text(targetParticipantId), flag(enableMic) === 1)),
};
