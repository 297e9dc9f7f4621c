import { computed, ref, shallowReactive, shallowRef } from 'vue';
import { getDefultUrl } from '@/common/defaultPicture';
import { ASSISTANT_CONVERSATION_ID, CHAT_TYPE, GONE } from '../../common/messageValues';
import { GROUP_PICTURE } from '../people/headInfo';
import { memberName, ownMemberName, updateManagerToFirst } from '../people/names';
import { quietly } from '../database';
import type { CurrentGroup, GroupMemberRecord } from '../records';
import type { Chat, Session } from '../session';
import type { ChatRecords } from './chatRecords';
import type { ConversationList } from './conversations';
import { MessageWindow, type ChatMessage } from './messageWindow';

const noGroup = (): CurrentGroup => ({
  site_id: null,
  group_flag: null,
  cross_site: null,
  invitation_need_approval: null,
  srv_attributes: null,
  group_type: null,
  group_state: 0,
  group_id: '',
  group_name: '',
  group_image_url: '',
  chatMembers: [],
});

interface Details {
  /** Nothing is stored of the group. */
  isMissing?: boolean;
  group: Partial<CurrentGroup>;
  country: string;
  managerId: string;
}

/** The chat that is shown, and what its header and its rows say about the people in it. */
export function openChat(list: ConversationList, records: Pick<ChatRecords, 'changeInRecords'>, session: () => Session) {
  /** The conversation that counts as read while messages come; empty while no chat is shown. */
  const currentChatId = ref('');
  /** The chat chosen last, also while another page is shown. */
  const selectConversationItem = shallowRef<{ userId: string; chatType: number } | null>(null);
  /** What is drawn. A chat appears with its newest messages; until they are read, the one before stays. */
  const messageWindow = shallowRef<MessageWindow>();
  let opening: MessageWindow | undefined;
  const currentGroup = shallowRef<Readonly<CurrentGroup>>(noGroup());
  const currentGrpManagerUID = ref('');
  const encrypted = shallowReactive(new Map<string, boolean>());

  const windows = () => [...new Set([messageWindow.value, opening])].filter((each) => each !== undefined);

  /** Shows a chat, from its newest messages on. Its conversation is read then. */
  async function openConversation({ chatType, id }: Chat): Promise<void> {
    const { database } = session();
    const next = new MessageWindow(chatType, id, database);
    opening = next;
    currentChatId.value = id;
    selectConversationItem.value = { userId: id, chatType: chatType === 'chat' ? CHAT_TYPE.SINGLE : CHAT_TYPE.GROUP };
    const { userName = '', image_url = '', groupType = null, srvAttributes = null } = list.conversationOf(id) ?? {};
    currentGroup.value = {
      ...noGroup(),
      group_id: id,
      group_name: userName,
      group_image_url: image_url,
      group_type: groupType,
      srv_attributes: tagType(srvAttributes),
    };
    currentGrpManagerUID.value = '';
    try {
      await Promise.all([next.readOlder(), markRead(id), refreshCurrentGroup().then((country) => void isEncrypted(next, country))]);
    } finally {
      if (opening === next) messageWindow.value = next;
    }
  }

  /** No chat is shown any more: what comes now is unread. */
  function leaveConversation(): void {
    opening = undefined;
    messageWindow.value = undefined;
    currentChatId.value = '';
  }

  /** The group assistant is shown in place of a chat. */
  function openAssistant(): void {
    leaveConversation();
    currentChatId.value = ASSISTANT_CONVERSATION_ID;
    selectConversationItem.value = { userId: ASSISTANT_CONVERSATION_ID, chatType: CHAT_TYPE.ASSISTANT };
  }

  async function markRead(conversationId: string): Promise<void> {
    if (!list.conversationOf(conversationId)?.msgUnreadNum) return;
    list.changeConversation(conversationId, { msgUnreadNum: 0 });
    await session().database.setConversationUnread(conversationId, 0);
  }

  /** Reads anew what is stored about the open chat's group or peer; completes with its country. */
  async function refreshCurrentGroup(): Promise<string> {
    const chat = opening;
    if (!chat) return '';
    const { database, social } = session();
    const { group, country, managerId, isMissing } = await (chat.chatType === 'chat' ? readPeer : readGroup)(database, chat.id);
    const madeOfMembers = chat.chatType === 'groupchat' && !group.group_name;
    const name = madeOfMembers ? await social.groupService.getGroupName(chat.id) : group.group_name;
    if (opening !== chat) return country;
    currentGroup.value = { ...currentGroup.value, ...group, group_name: name || currentGroup.value.group_name };
    currentGrpManagerUID.value = managerId;
    if (isMissing) void quietly(fetchGroup(chat));
    return country;
  }

  /** The group shows once it is here. Until then the message server decides who may write. */
  async function fetchGroup(chat: Chat): Promise<void> {
    const isMember = await session().social.groupService.ensureGroup(chat.id);
    if (!isMember && opening === chat) updateCurrentGrpState(GONE);
  }

  function updateCurrentGrpState(state: number): void {
    currentGroup.value = { ...currentGroup.value, group_state: state };
  }

  /** Each conversation keeps its own answer, whenever that comes. */
  async function isEncrypted(chat: Chat, country: string): Promise<boolean | undefined> {
    const { im, over } = session();
    const isOn = await im.initConversation(chat, country);
    if (isOn !== undefined && !over.aborted) encrypted.set(chat.id, isOn);
    return isOn;
  }

  /** Fails where nobody says so: what goes out plain can't be taken back. */
  async function isChatEncrypted(chat: Chat): Promise<boolean> {
    const known = encrypted.get(chat.id) ?? (await isEncrypted(chat, await countryOf(chat)));
    if (known === undefined) throw new Error('Nobody knows whether the chat is encrypted');
    return known;
  }

  async function countryOf({ chatType, id }: Chat): Promise<string> {
    const { database } = session();
    const [row] = await (chatType === 'chat' ? database.queryUserSite(id) : database.queryGroupSite(id));
    return row?.national_code ?? '';
  }

  return {
    currentChatId,
    selectConversationItem,
    messageWindow,
    currentGroup,
    currentGrpManagerUID,
    messageList: computed(() => messageWindow.value?.messages.value ?? []),
    hasMoreMsg: computed(() => messageWindow.value?.hasMore.value ?? false),
    /** The open conversation is encrypted from end to end. */
    isEncrypt: computed(() => encrypted.get(currentChatId.value) ?? false),
    isEncrypted,
    isChatEncrypted,

    openConversation,
    leaveConversation,
    openAssistant,
    /** Reads the next older messages of the open chat. */
    readOlder: async () => messageWindow.value?.readOlder(),
    refreshCurrentGroup,

    sendCurrentChatIdToIM: (conversationId: string) => void (currentChatId.value = conversationId),
    saveSelectConversationItem(conversation: { chatType: number; userId: string } | null) {
      selectConversationItem.value = conversation;
    },
    updateCurrentGrpState,

    /** The open chat's messages, also while they are read for the first time. */
    windowsOf: (conversationId: string) => windows().filter(({ id }) => id === conversationId),
    windows,
    /** Changes a message wherever it shows. */
    changeMessage(messageId: string, columns: Partial<ChatMessage>) {
      for (const window of windows()) window.change(messageId, () => columns);
      records.changeInRecords(messageId, columns);
    },
    clearOpenChat() {
      leaveConversation();
      selectConversationItem.value = null;
      currentGroup.value = noGroup();
      currentGrpManagerUID.value = '';
      encrypted.clear();
    },
  };
}

export type OpenChat = ReturnType<typeof openChat>;

async function readPeer(database: Session['database'], userId: string): Promise<Details> {
  const [user] = await database.queryUser(userId);
  const nick_name = user?.remark_name || user?.nick_name || '';
  const image_url = user?.image_url || getDefultUrl(userId);
  const peer = { user_id: userId, nick_name, image_url, site_id: user?.site_id, national_code: user?.national_code };
  return {
    group: { site_id: user?.site_id ?? null, group_name: nick_name, group_image_url: image_url, chatMembers: [peer] },
    country: user?.national_code ?? '',
    managerId: '',
  };
}

async function readGroup(database: Session['database'], groupId: string): Promise<Details> {
  const [[group], [version], members, users] = await Promise.all([
    database.queryGroup(groupId),
    database.queryMemberVersion(groupId),
    database.queryMembers(groupId),
    database.queryMemberUsers(groupId),
  ]);
  const pictures = new Map(users.map(({ user_id, image_url }) => [user_id, image_url]));
  const chatMembers = updateManagerToFirst(members, group?.manager_id).map((member): GroupMemberRecord => {
    const user_id = member.user_id ?? '';
    return {
      user_id,
      nick_name: memberName(member),
      image_url: pictures.get(user_id) || getDefultUrl(user_id),
      site_id: member.site_id,
      national_code: member.national_code,
      userNickname: ownMemberName(member),
    };
  });
  return {
    isMissing: !version,
    group: {
      site_id: group?.site_id ?? null,
      group_flag: group?.group_flag ?? null,
      cross_site: group?.cross_site ?? null,
      invitation_need_approval: group?.invitation_need_approval ?? null,
      group_type: group?.group_type ?? null,
      srv_attributes: tagType(group?.srv_attributes),
      group_state: version?.group_state ?? 0,
      group_name: group?.group_name ?? '',
      group_image_url: group?.group_image_url || GROUP_PICTURE,
      chatMembers,
    },
    country: group?.national_code ?? '',
    managerId: group?.manager_id ?? '',
  };
}

/** The kind of a group that a service made, out of its attributes: "class", "group". */
export function tagType(attributes: string | null | undefined): string | null {
  try {
    const { 'tag.type': type } = JSON.parse(attributes || '{}') as { 'tag.type'?: string };
    return type ?? null;
  } catch {
    return null;
  }
}
