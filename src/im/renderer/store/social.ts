import { computed, ref, shallowReactive, shallowRef } from 'vue';
import { getDefultUrl } from '@/common/defaultPicture';
import type { ContactItem, GroupListItem } from '@/common/offers/im';
import type { FriendNotifyRecord, GroupRequest, HeadEntry } from '../records';

const FRIEND = 0;
const CONTACTS = '/myContact';

/** Names and pictures by key; each entry is drawn anew by itself. */
function headEntries() {
  const entries = shallowReactive<Record<string, HeadEntry>>({});
  return {
    entries,
    replace(next: Record<string, HeadEntry>) {
      for (const key in entries) if (!Object.hasOwn(next, key)) delete entries[key];
      Object.assign(entries, next);
    },
    add({ key, value }: { key: string; value: HeadEntry }) {
      entries[key] = value;
    },
  };
}

interface ChangedUser {
  userID: string;
  userAccount: string;
  imageURL: string;
  imageURLDownload: string;
  nickName: string;
}

/** Contacts, groups and notices, as the social-network side keeps them in step with the servers. */
export function socialLists() {
  const contactList = shallowRef<readonly ContactItem[]>([]);
  const groupList = shallowRef<readonly GroupListItem[]>([]);
  const teamMemberIds = shallowRef<readonly string[]>([]);
  const newFriendInviteList = shallowRef<readonly FriendNotifyRecord[]>([]);
  /** New friends who have no conversation yet. */
  const newAddFriend = shallowRef<readonly string[]>([]);
  /** By site, up to when its server's friend requests are known here. */
  const lastUpdateTime = shallowRef<Readonly<Record<string, string>>>({});
  /** Groups into which the user is invited, the latest first. */
  const newGrpInviteNotifyList = shallowRef<readonly GroupRequest[]>([]);
  /** Those who want to join the user's own groups, the latest first. */
  const newGroupNotifyList = shallowRef<readonly GroupRequest[]>([]);
  /** What the contacts page is searched for; it stays while the user looks elsewhere. */
  const contactSearchText = ref('');
  /** The page of the contacts' tab that was shown last. */
  const contactSelected = ref(CONTACTS);
  const unreadFrdInviteNumber = ref(0);
  const unReadTeamInviteNumber = ref(0);
  const bubbleBarView = shallowRef<unknown>(null);
  const serviceList = shallowRef<unknown>(null);
  const users = headEntries();
  const groups = headEntries();

  const known = computed(
    () =>
      new Set([
        ...contactList.value.filter(({ relation }) => Number(relation) === FRIEND).map(({ frdUID }) => frdUID),
        ...teamMemberIds.value,
      ]),
  );
  const contacts = computed(() => new Map(contactList.value.map((contact) => [contact.frdUID, contact])));

  return {
    contactList,
    groupList,
    teamMemberIds,
    newFriendInviteList,
    newAddFriend,
    lastUpdateTime,
    newGrpInviteNotifyList,
    newGroupNotifyList,
    contactSearchText,
    contactSelected,
    unreadFrdInviteNumber,
    unReadTeamInviteNumber,
    bubbleBarView,
    serviceList,
    userByIdList: users.entries,
    grpList: groups.entries,

    /** Friends and the members of the user's teams. */
    isFriendOrTeammate: (userId: string) => known.value.has(userId),
    isFriend: (userId: string) => contacts.value.has(userId),
    /** What the user is called here, as far as it is at hand. */
    nameOf(userId: string): string {
      const contact = contacts.value.get(userId);
      return contact?.remarkName || contact?.nickName || users.entries[userId]?.name || '';
    },

    pictureOf: (userId: string): string | undefined => contacts.value.get(userId)?.imageURL,

    contactSelectedFun: (path: string) => void (contactSelected.value = path),
    setContactList: (list: ContactItem[]) => void (contactList.value = list),
    setGroupList: (list: GroupListItem[]) => void (groupList.value = list),
    updateTeamMemberIds: (ids: string[]) => void (teamMemberIds.value = ids),
    updateNewFriendInviteList: (list: FriendNotifyRecord[]) => void (newFriendInviteList.value = list),
    setNewAddFriend: (ids: readonly string[]) => void (newAddFriend.value = ids),
    updateLastUpdateTime(times: Record<string, string>) {
      lastUpdateTime.value = { ...lastUpdateTime.value, ...times };
    },
    updateNewFrdInviteListItem(change: Pick<FriendNotifyRecord, 'frdId' | 'type'>) {
      newFriendInviteList.value = newFriendInviteList.value.map((notice) =>
        notice.frdId === change.frdId ? { ...notice, ...change } : notice,
      );
    },
    insertGrpInviteNotify: (list: GroupRequest[]) => void (newGrpInviteNotifyList.value = list),
    insertNewGroupNotifyList: (list: GroupRequest[]) => void (newGroupNotifyList.value = list),
    updateUnreadFrdInviteNumber: (count: number) => void (unreadFrdInviteNumber.value = count),
    updateUnReadTeamInviteNumber: (count: number) => void (unReadTeamInviteNumber.value = count),
    updateContactBaseInfo({ userID, ...change }: ChangedUser) {
      contactList.value = contactList.value.map((contact) =>
        contact.frdUID === userID
          ? { ...contact, ...change, imageURL: change.imageURL || getDefultUrl(userID) }
          : contact,
      );
    },
    setBubbleBarView: (view: unknown) => void (bubbleBarView.value = view),
    setServiceList: (services: unknown) => void (serviceList.value = services),

    updateUserByIdList: users.replace,
    updateGrpList: groups.replace,
    updateAddUserByIdList: users.add,
    updateAddGrpList: groups.add,
    delGrpList: (groupId: string) => void delete groups.entries[groupId],

    clearSocialLists() {
      for (const list of [contactList, groupList, teamMemberIds, newFriendInviteList, newAddFriend]) list.value = [];
      newGrpInviteNotifyList.value = newGroupNotifyList.value = [];
      for (const entries of [users, groups]) entries.replace({});
      lastUpdateTime.value = {};
      bubbleBarView.value = serviceList.value = null;
      contactSearchText.value = '';
      contactSelected.value = CONTACTS;
      unreadFrdInviteNumber.value = unReadTeamInviteNumber.value = 0;
    },
  };
}

export type SocialLists = ReturnType<typeof socialLists>;
