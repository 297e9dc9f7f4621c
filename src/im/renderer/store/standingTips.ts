import { watch } from 'vue';
import type { RootStore } from '@/renderer/store/root';
import type { Chat, Session } from '../session';
import { isGlobal } from '../../common/groupSites';
import { SEND_MSG_STATUS } from '../../common/messageValues';
import { quietly } from '../database';
import type { Arrival } from '../receiving/arrival';
import type { ConversationList } from './conversations';
import type { OpenChat } from './openChat';
import type { Sending } from './sending';

const { GROUP_ENCRYPT_TIP: ENCRYPTED, GLOBAL_GROUP_TIP: GLOBAL } = SEND_MSG_STATUS;
/** Before everything else in its chat. */
const FIRST = '-1';

type Place = Pick<Parameters<Sending['addLocalTip']>[1], 'seq' | 'date' | 'isUnlisted'>;

/** The lines that say, once in each chat, that it is encrypted and that its data leaves the region. */
export function standingTips(
  list: ConversationList,
  chats: OpenChat,
  { addLocalTip }: Pick<Sending, 'addLocalTip'>,
  root: Pick<RootStore, 'userInfo'>,
  session: () => Session,
) {
  /** Chats that have been seen to. */
  const settled = new Set<string>();
  const onTheirWay = new Set<string>();

  async function place(chat: Chat, status: number, at: Place): Promise<void> {
    const key = `${chat.id} ${status}`;
    if (onTheirWay.has(key)) return;
    onTheirWay.add(key);
    try {
      if ((await session().database.queryTipStatuses(chat.id, [status])).length) return;
      await addLocalTip(chat, { status, ...at });
    } finally {
      onTheirWay.delete(key);
    }
  }

  async function tipOpenChat(chat: Chat): Promise<void> {
    const { database } = session();
    const { msgId, lastMessage } = list.conversationOf(chat.id) ?? {};
    // Nobody has said anything yet.
    const isListed = !msgId && !lastMessage;
    // What is written while the tips are on their way comes after them.
    const date = Date.now();
    const isEncrypted = chats.isEncrypt.value;
    if (chat.chatType === 'chat') {
      if (isEncrypted) await place(chat, ENCRYPTED, { seq: FIRST, date, isUnlisted: !isListed });
      return;
    }
    const group = chats.currentGroup.value;
    const stored = (await database.queryTipStatuses(chat.id, [ENCRYPTED, GLOBAL])).map((row) => row.send_msg_status);
    const [hasEncrypted, hasGlobal] = [stored.includes(ENCRYPTED), stored.includes(GLOBAL)];
    if (hasEncrypted && hasGlobal) return;
    const last = BigInt(chats.windowsOf(chat.id)[0]?.messages.value.findLast(({ seq }) => seq)?.seq ?? 0);
    if (isEncrypted && !hasEncrypted) {
      await place(chat, ENCRYPTED, { seq: String(last + 1n), date, isUnlisted: !isListed });
    }
    if (isGlobal(root.userInfo.siteId, group) && !hasGlobal) {
      await place(chat, GLOBAL, { seq: String(last + 2n), date, isUnlisted: !isListed });
    }
  }

  watch(
    () => [chats.messageWindow.value, chats.isEncrypt.value, chats.currentGroup.value.group_flag] as const,
    ([chat]) => {
      if (!chat || chat.id !== chats.currentChatId.value) return;
      void quietly(tipOpenChat(chat));
    },
  );

  return {
    /** What came into a chat that isn't open gets its tips: they stand before a message, and after a notice. */
    async tipArrival({ conversationId: id, isGroup, isNotice, row: { seq, msgDate } }: Arrival): Promise<void> {
      if (settled.has(id) || id === chats.currentChatId.value) return;
      settled.add(id);
      const { database } = session();
      const chat: Chat = { chatType: isGroup ? 'groupchat' : 'chat', id };
      const [group] = isGroup ? await database.queryGroup(id) : [];
      const country = isGroup ? group?.national_code : (await database.queryUser(id))[0]?.national_code;
      const at = (distance: bigint): Place => ({
        seq: isGroup ? String(BigInt(seq) + distance) : FIRST,
        date: msgDate,
        isUnlisted: !isNotice,
      });
      if (country && (await chats.isEncrypted(chat, country))) await place(chat, ENCRYPTED, at(isNotice ? 1n : -2n));
      if (group && isGlobal(root.userInfo.siteId, group)) await place(chat, GLOBAL, at(isNotice ? 2n : -1n));
      if (!country) settled.delete(id);
    },
    /** The chat's messages are gone, and its tips with them. */
    forgetTips: (id: string) => void settled.delete(id),
    clearTips: () => settled.clear(),
  };
}
