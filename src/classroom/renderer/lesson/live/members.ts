import { toRaw, watch } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { ABSENCE_TOLD, LIVE_PLACE_KEPT } from '@/platform/media/common/liveLine';
import { LIVE_ROLE, type LiveNotices, type LiveParticipant } from '@/platform/media/renderer/liveCast';
import { useClassroomStore } from '../../server/store';
import { insist, whileNewest } from './insist';
import type { LivecastRTCUtils } from './livecastRTCUtils';

const isUp = ({ businessRole }: LiveParticipant) => businessRole === LIVE_ROLE.RTC_AUDIENCE;

const log = scopedLogger('studentList', 'classroom');

/** Keeps the list of students: who is there when this window comes in, who comes later, who goes. */
export function createMembers(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  /** Where the next page begins; nothing after the last one. */
  let cursor: string | undefined = '';
  let loading: Promise<void> | undefined;
  /** Students who have lost their line, and until when the room keeps what they are told. */
  const awaited = new Map<string, number>();

  /** Who is in the list already keeps the place there. */
  function add(participants: LiveParticipant[]): void {
    const members = [...toRaw(store.msgStudentList)];
    const places = new Map(members.map(({ participantId }, at) => [participantId, at]));
    for (const participant of participants) {
      awaited.delete(participant.participantId);
      if (participant.businessRole === LIVE_ROLE.ANCHOR) {
        // Of a class's tutors, this one teaches now.
        store.$patch({ teacherInfo: participant, creatorId: participant.participantId });
        continue;
      }
      const at = places.get(participant.participantId);
      if (at === undefined) members.push({ ...participant, askStatus: isUp(participant) ? 'connected' : 'disconnect' });
      else members[at] = { ...participant, askStatus: members[at]!.askStatus };
    }
    store.updateMsgStudentList(members);
  }

  /** The pages follow one another, so that the number is right and a search finds everybody. */
  async function loadPages(): Promise<void> {
    try {
      while (cursor !== undefined && store.roomId) {
        const { result } = await live.getUserList({ pageSize: store.pageSize, cursor, liveRoomId: store.roomId });
        if (!result) return;
        cursor = result.cursor;
        add(result.participants);
      }
    } catch (error) {
      log.error('The students could not be listed:', error);
    }
  }

  const load = () => (loading ??= loadPages().finally(() => (loading = undefined)));
  const loadAll = async () => {
    await load();
    return cursor === undefined || undefined;
  };
  watch(
    () => store.groupId,
    (groupId, _before, onCleanup) => groupId && insist(loadAll, whileNewest(onCleanup)),
  );

  return {
    join: (participant: LiveParticipant) => add([participant]),
    leave({ participant, isKept }: LiveNotices['onExitLiveRoomNotify']): void {
      if (isKept) awaited.set(participant.participantId, Date.now() + LIVE_PLACE_KEPT - ABSENCE_TOLD);
      const others = toRaw(store.msgStudentList).filter(({ participantId }) => participantId !== participant.participantId);
      store.updateMsgStudentList(others);
    },
    /** Ends once everybody is listed, or a page could not be had: the next call goes on there. */
    load,
    /** Who may be back in a moment. */
    awaited: () => [...awaited].filter(([, end]) => Date.now() < end).map(([participantId]) => ({ participantId })),
  };
}

export type Members = ReturnType<typeof createMembers>;
