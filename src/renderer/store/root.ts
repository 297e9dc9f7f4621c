import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import type { UserInfo } from '@/framework/common/account';
import type { Person } from '@/ui/person';
import { useAppStore } from './app';

/** What the shell and several features share inside one window. */
export const useRootStore = defineStore('root', () => {
  /** The signed-in user's profile; an empty record while nobody is signed in. */
  const userInfo = shallowRef<Partial<UserInfo>>({});
  const person = computed((): Person => {
    const { userId = '', nickName, loginUserName = '', portraitIcon = '' } = userInfo.value;
    return { id: userId, name: nickName || loginUserName, picture: portraitIcon };
  });
  /** Cookie text of the social-network service's sign-in. */
  const snsCookie = ref('');
  const totalUnReadNumber = ref(0);
  /** Privacy: other users may find this one by account. */
  const byQuandorId = ref(true);
  /** Privacy: friend requests need this user's approval. */
  const needVerify = ref(true);

  return {
    userInfo,
    /** The same as views show it. */
    person,
    snsCookie,
    totalUnReadNumber,
    byQuandorId,
    needVerify,
    updateUserInfo(info: Partial<UserInfo>) {
      userInfo.value = info;
    },
    updateSnsCookie(cookie: string) {
      snsCookie.value = cookie;
    },
    updateNeedVerify(flag: boolean) {
      needVerify.value = flag;
    },
    updateByQuandorId(flag: boolean) {
      byQuandorId.value = flag;
    },
    initTotalUnreadNum(total?: number) {
      totalUnReadNumber.value = total || 0;
    },
    /** Takes a conversation's unread messages off the total. */
    changeUnreadNumber(conversation: { msgUnreadNum: number }) {
      totalUnReadNumber.value -= conversation.msgUnreadNum;
    },
    logoutClient() {
      userInfo.value = {};
      snsCookie.value = '';
      useAppStore().isShowMenu = false;
    },
  };
});

export type RootStore = ReturnType<typeof useRootStore>;
