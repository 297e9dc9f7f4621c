import type { ServerResponse } from 'node:http';
import { ABSENCE_TOLD, LIVE_PLACE_KEPT, type LiveLineNotice } from '@/platform/media/common/liveLine';
import { LIVE_ROLE, LIVE_STATE, type BusinessStates, type LiveParticipant, type LiveState, type OtherDevice } from '@/platform/media/common/lives';
import { REPLACED } from '@/platform/media/common/roomLine';
import { shareUidOf } from '@/platform/media/common/stage';
import { Allowance } from '@/platform/runtime/common/allowance';
import type { Line as RoomLine } from '../roomLine';
import { RoomPlace } from '../roomPlace';
import type { LiveRecord } from './record';
import { Stage } from './stage';

export type Line = RoomLine<LiveLineNotice>;

export interface Live {
  liveId: string;
  state: LiveState;
}

/** What somebody may say to the others in a second. A tutor's tools say more than people write. */
const MOST = { student: { messages: 5, characters: 50_000 }, tutor: { messages: 20, characters: 200_000 } };

export class Place extends RoomPlace<LiveLineNotice> {
  /** The others have heard that it is gone. */
  isAway = false;
  /** The streams that it watches. They end with it. */
  readonly viewers = new Set<ServerResponse>();
  #allowance?: Allowance;

  constructor(
    readonly participant: LiveParticipant,
    readonly device: OtherDevice,
  ) {
    super();
  }

  get uid(): number {
    return this.participant.mediaUid;
  }

  get isTutor(): boolean {
    return this.participant.businessRole === LIVE_ROLE.ANCHOR;
  }

  /** False for what is too much. */
  says(message: string): boolean {
    this.#allowance ??= new Allowance(MOST[this.isTutor ? 'tutor' : 'student']);
    return this.#allowance.take(message.length);
  }
}

/** One lesson's live room: who is in it, and how far the lesson is. */
export class Room {
  readonly #places = new Map<number, Place>();
  readonly #record: LiveRecord;
  /** Ids of what was sent. */
  readonly #messages = new Set<string>();
  /** None before the tutor has begun. */
  live?: Live;
  states: BusinessStates;
  /** Whose screen is shown. */
  sharer?: Place;
  readonly stage: Stage;
  /** Why it is over, until the service ends. */
  #endMessage?: string;

  /** `left` is told whenever somebody has gone for good. */
  constructor(
    readonly id: string,
    record: LiveRecord,
    private readonly left: (room: Room) => void,
  ) {
    this.#record = record;
    const known = record.room(id);
    this.live = known?.live;
    this.states = known?.states ?? {};
    this.stage = new Stage(this, record);
    // They come back by themselves after a restart of the service.
    for (const { participant, device } of record.places(id)) this.#lose(this.#put(new Place(participant, device)));
  }

  get places(): Place[] {
    return [...this.#places.values()];
  }

  get tutor(): Place | undefined {
    return this.places.find(({ isTutor }) => isTutor);
  }

  get isOver(): boolean {
    return this.live?.state === LIVE_STATE.ENDED;
  }

  place(uid: number): Place | undefined {
    return this.#places.get(uid);
  }

  ofUser(userId: string): Place | undefined {
    return this.places.find(({ participant }) => participant.participantId === userId);
  }

  tell(notice: LiveLineNotice, but?: Place): void {
    for (const place of this.#places.values()) if (place !== but) place.hear(notice);
  }

  /** Whether a message is sent for the first time. */
  isNew(msgId: string): boolean {
    return !this.#messages.has(msgId) && Boolean(this.#messages.add(msgId));
  }

  add(person: Omit<LiveParticipant, 'mediaUid'>, device: OtherDevice, line: Line): Place {
    const place = this.#put(new Place(this.#record.addPlace(this.id, person, device), device));
    place.line = line;
    if (place.isTutor) this.#set({ live: this.live ?? { liveId: this.#record.newLiveId(), state: LIVE_STATE.ON_AIR } });
    this.#tellArrival(place);
    if (place.isTutor) this.stage.greet();
    return place;
  }

  resume(place: Place, line: Line, heard: number): void {
    place.resume(line, heard);
    this.tellEnd(line);
    if (!place.isAway) return;
    place.isAway = false;
    this.#tellArrival(place);
    this.stage.comeBack(place);
  }

  /** The line is lost. */
  lose(place: Place): void {
    place.line = undefined;
    this.#lose(place);
  }

  /** Somebody may not be here any more, and hears why. */
  expel(place: Place, endMessage: string): void {
    const { line } = place;
    place.hear(['onEndLiveNotify', { endMessage }]);
    this.remove(place);
    line?.close(REPLACED);
  }

  /** `isPushedOut`: by another device of the same person. */
  remove(place: Place, isPushedOut = false): void {
    if (this.#places.get(place.uid) !== place) return;
    clearTimeout(place.timer);
    this.#places.delete(place.uid);
    this.#record.removePlace(place.uid);
    for (const viewer of place.viewers) viewer.destroy();
    if (!place.isAway) this.#tellDeparture(place, isPushedOut);
    this.stage.forget(place);
    this.left(this);
  }

  /** Whoever is there hears of it from the person's own client. */
  changeProfile({ participant }: Place, extensions: LiveParticipant['extensions']): void {
    Object.assign(participant, { extensions });
    this.#record.changePlace(participant);
  }

  changeDevices(place: Place, devices: Pick<LiveParticipant, 'micState' | 'cameraState'>): void {
    const { participant } = place;
    if (participant.micState === devices.micState && participant.cameraState === devices.cameraState) return;
    Object.assign(participant, devices);
    this.#record.changePlace(participant);
    this.tell(['onReportParticipantStatusNotify', { participant }]);
  }

  changeStates(states: BusinessStates, by: Place): void {
    const { room_start_time: startTime = null, ...others } = states;
    const known = this.states.room_start_time;
    this.#set({ states: { ...this.states, ...others, ...(startTime ?? known ? { room_start_time: startTime ?? known } : {}) } });
    this.tell(['onBusinessStatesChangedNotify', { businessStates: this.states }], by);
  }

  share(place: Place, isShown: boolean): void {
    if (isShown === (this.sharer === place)) return;
    this.sharer = isShown ? place : undefined;
    this.tell(['onReportDeskShareStateNotify', { shareState: isShown ? 1 : 0, shareMediaUid: shareUidOf(place.uid) }], place);
  }

  pause(isPaused: boolean): void {
    const state = isPaused ? LIVE_STATE.PAUSED : LIVE_STATE.ON_AIR;
    if (!this.live || this.live.state === state) return;
    this.#set({ live: { ...this.live, state } });
    this.tell(['onPauseLiveNotify', { pause: isPaused ? 0 : 1, state }]);
  }

  /** `by`: who has ended it, and has the answer. */
  end(endMessage?: string, by?: Place): void {
    if (!this.live || this.isOver) return;
    this.#set({ live: { ...this.live, state: LIVE_STATE.ENDED } });
    this.#endMessage = endMessage;
    this.stage.clear();
    for (const place of this.places) if (place !== by) this.tellEnd(place.line);
  }

  /** Whoever comes back later hears of the end then, so that it needs no number. */
  tellEnd(line?: Line): void {
    if (this.isOver) line?.notify(['onEndLiveNotify', { endMessage: this.#endMessage }]);
  }

  /** The service ends; the places stay in its record. */
  stop(): void {
    this.stage.stop();
    for (const place of this.#places.values()) {
      clearTimeout(place.timer);
      place.line = undefined;
    }
    this.#places.clear();
  }

  #put(place: Place): Place {
    this.#places.set(place.uid, place);
    return place;
  }

  #lose(place: Place): void {
    place.timer = setTimeout(() => {
      place.isAway = true;
      this.#tellDeparture(place);
      place.timer = setTimeout(() => this.remove(place), LIVE_PLACE_KEPT - ABSENCE_TOLD);
    }, ABSENCE_TOLD);
  }

  #set(change: Partial<Pick<Room, 'live' | 'states'>>): void {
    Object.assign(this, change);
    this.#record.saveRoom(this);
  }

  #tellArrival(place: Place): void {
    const { businessRole } = place.participant;
    this.tell(['onJoinLiveRoomNotify', place.participant], place);
    if (place.isTutor) {
      this.tell(['onJoinLiveNotify', { businessRole, liveId: this.live!.liveId, liveRoomId: this.id }], place);
    }
  }

  #tellDeparture(place: Place, isPushedOut = false): void {
    this.stage.lose(place);
    this.share(place, false);
    const { participant } = place;
    const { businessRole, mediaUid, participantId } = participant;
    if (place.isTutor || isPushedOut) {
      const who = { businessRole, participant, mediaUid, linkMicParticipantId: participantId };
      this.tell(['onExitLiveNotify', { ...who, ...(isPushedOut && { state: 5 }) }], place);
    }
    this.tell(['onExitLiveRoomNotify', { participant, isKept: place.isAway }], place);
  }
}
