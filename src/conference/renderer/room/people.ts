import { computed, reactive, shallowRef } from 'vue';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { useConferenceStore } from '../store';
import { findParticipantIndex, normalizeNickname } from '../util';
import { sequenceAttendees } from './order';

/** Who is in the meeting. The lists of the meeting client module are always ahead of its events, so each event reads them anew. */
export function createPeople(conference: Conference) {
  const { setInConferenceInfo } = useConferenceStore();
  /** All devices, in the order in which they are listed. */
  const originUserList = shallowRef<readonly UserMediaInfo[]>([]);
  /** Those from whom nothing comes, by `mediaUid`. */
  const silent = reactive(new Set<string>());

  function refresh(): void {
    const own = conference.getLocalUser();
    if (!own) return;
    const users = conference.getUserList().map((user) => ({
      ...user,
      nickname: normalizeNickname(user),
      headImg: user.headImg.startsWith('http') ? user.headImg : '',
      ...(!user.mediaState && { mic: 0 as const, camera: 0 as const }),
      ...(silent.has(user.mediaUid) && { camera: 0 as const, shareState: 0 as const }),
    }));
    originUserList.value = sequenceAttendees(users, own);
  }

  function hearAgain(users: readonly UserMediaInfo[]): void {
    for (const { mediaUid } of users) silent.delete(mediaUid);
    refresh();
  }

  function changeHost({ chairmanId = '', chairmanDeviceId = '' }): void {
    setInConferenceInfo({ chairmanId, chairmanDeviceId });
    refresh();
  }

  return reactive({
    originUserList,
    /** This device's own record, which leads the list; none before the meeting is joined. */
    localUserMediaInfo: computed((): UserMediaInfo | undefined => originUserList.value[0]),
    refresh,
    changeHost,
    /** Nothing comes from this device. */
    isSilent: ({ mediaUid }: UserMediaInfo): boolean => silent.has(mediaUid),
    find: (device: Pick<UserMediaInfo, 'userId' | 'deviceId'>): UserMediaInfo | undefined =>
      originUserList.value[findParticipantIndex(device, originUserList.value)],

    /** The person has left, and is neither heard nor seen any more. */
    leave(): void {
      const [own, ...others] = originUserList.value;
      if (own) originUserList.value = [{ ...own, mic: 0, camera: 0, shareState: 0 }, ...others];
    },

    /** Registers what changes the list. */
    follow(): void {
      conference.onUserJoin(refresh);
      conference.onUserLeave(hearAgain);
      conference.onUserUpdate(hearAgain);
      conference.onUserNameChange(refresh);
      conference.onUpdateChairman(changeHost);
      conference.onReleaseChairman(() => changeHost({}));
      conference.onUserOffLine(({ uid }) => {
        silent.add(String(uid));
        refresh();
      });
    },
  });
}

export type People = ReturnType<typeof createPeople>;
