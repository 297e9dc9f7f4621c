import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import type { UserInfo } from '@/framework/common/account';
import type { ConferenceInfo, JoinResult } from '@/platform/media/renderer/conference';

/** The meeting of this window. Empty in all others. */
export const useConferenceStore = defineStore('conference', () => {
  const userInfo = shallowRef<Partial<UserInfo>>();
  /** The meeting as it was when the window opened. */
  const conferenceInfo = shallowRef<ConferenceInfo>();
  /** How it is now; none until it was joined. */
  const inConferenceInfo = ref<JoinResult>();

  return {
    userInfo,
    conferenceInfo,
    inConferenceInfo,
    setUserInfo(info: Partial<UserInfo> | undefined) {
      userInfo.value = info ?? userInfo.value;
    },
    setConferenceInfo(info: ConferenceInfo | undefined) {
      conferenceInfo.value = info;
    },
    /** The whole state first, then what has changed. */
    setInConferenceInfo(change: Partial<JoinResult>) {
      inConferenceInfo.value = { ...inConferenceInfo.value, ...change } as JoinResult;
    },
  };
});
