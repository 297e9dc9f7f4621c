/*
 * Answers what clients ask after login. Fields go through `text`, `number` or `conversationOf`
 * before use, then membership or ownership is checked where it matters, and the work passes to the
 * server, its messages, the client or the key functions. Sending and retracting report a refusal
 * as a result code, while a malformed request, or one for the key of a group the user was never
 * in, throws `WrongRequest`.
 */
import {
  LARGEST_BODY,
  SEND_RESULT,
  type AnswerOf,
  type Conversation,
  type RequestName,
  type RequestOf,
} from '@/platform/im/common/protocol';
import { number, text, WrongRequest } from '../checks';
import type { ServiceContext } from '../context';
import type { Client } from './client';
import { nameOf, type NewMessage } from './messages';
import type { MessageServer } from './server';
import { conversationKey, issueMCode } from './secrets';

/** Seconds in which people can take a message back, and then edit it anew. */
export const RECALL_TIMES = { retractTime: 120, editTime: 300 };
/** Milliseconds that a recall may spend on its way. */
const RECALL_GRACE = 10_000;

/**
 * Mapped over the request names, so a new one doesn't compile without its handler. `Partial` makes
 * handlers reckon with absent fields.
 */
export type Handlers = {
  [Name in Exclude<RequestName, 'login'>]: (
    client: Client,
    request: Partial<RequestOf<Name>>,
  ) => AnswerOf<Name> | Promise<AnswerOf<Name>>;
};

/** What signed-in clients ask. Requests come from outside: nothing in them is taken for granted. */
export function requestHandlers({ record }: ServiceContext, server: MessageServer): Handlers {
  const { friends, groups } = record;

  /** Friends, members of a common team, and everybody to themselves, unless the other one has blocked them. */
  function mayWrite(userId: string, { chatType, id }: Conversation): boolean {
    // In a group membership alone decides; blocks between members play no part.
    if (chatType === 'groupchat') return groups.hasMember(id, userId);
    if (userId === id) return true;
    return (friends.are(userId, id) || groups.areTeammates(userId, id)) && !friends.hasBlocked(id, userId);
  }

  // The sender is among the readers so that their other devices get the message. Writing to
  // oneself gives the same id twice, which `Messages.add` enters once.
  const readersOf = (userId: string, { chatType, id }: Conversation) =>
    chatType === 'groupchat' ? groups.memberIds(id) : [userId, id];

  return {
    send(client, request) {
      const { chatType, id } = conversationOf(request);
      const messageId = text(request.messageId);
      const body = text(request.body, LARGEST_BODY);
      // Whoever only missed the answer gets it, also when they may not write any more.
      const sent = server.messages.sent(client.userId, messageId);
      if (sent !== undefined) return { result: SEND_RESULT.SENT, seq: sent };
      if (!mayWrite(client.userId, { chatType, id })) return { result: SEND_RESULT.REFUSED, seq: 0 };
      const seq = server.deliver({
        id: messageId,
        from: client.userId,
        deviceId: client.deviceId,
        chatType,
        to: id,
        body,
        userIds: readersOf(client.userId, { chatType, id }),
      });
      return { result: SEND_RESULT.SENT, seq };
    },

    retract(client, request) {
      const { chatType, id } = conversationOf(request);
      const messageId = text(request.messageId);
      const seq = number(request.seq);
      const message = server.messages.find(client.userId, { chatType, id, messageId, seq });
      const isOwn = message?.senderId === client.userId;
      // Managers exist only in groups, so in a single chat only the sender can retract.
      const isManager = chatType === 'groupchat' && groups.get(id)?.managerId === client.userId;
      if (!message || !(isOwn || isManager)) return { result: 1 };
      // Comes before the time check, so that a repeated request still succeeds after the time has
      // run out.
      if (message.recalled) return { result: 0 };
      // 120 seconds and the grace make 130,000 ms: a message 125 seconds old can still go, one of
      // 131 seconds gives 2.
      if (Date.now() - message.time > RECALL_TIMES.retractTime * 1000 + RECALL_GRACE) return { result: 2 };
      // The notice goes to those who are in the group now, not to those who got the message. Its
      // sender is whoever retracts, perhaps the manager.
      const notice: NewMessage = {
        id: `${messageId}-retract`,
        from: client.userId,
        deviceId: client.deviceId,
        chatType,
        to: id,
        body: '',
        retracts: messageId,
        userIds: readersOf(client.userId, { chatType, id }),
      };
      server.recall(message.seq, notice);
      return { result: 0 };
    },

    key({ userId }, request) {
      const { chatType, id } = conversationOf(request);
      // Those who have left can still read what they got before.
      if (chatType === 'groupchat' && !groups.hadMember(id, userId)) throw new WrongRequest('Not in this group');
      // Users 1 and 2 both arrive at `chat/1+2` and so at the same key. The prefix keeps a group
      // of that id apart.
      return conversationKey(record, `${chatType}/${nameOf(chatType, userId, id)}`);
    },

    list: (client, { version }) => server.messages.list(client, version === undefined ? undefined : number(version)),

    missed(client, { conversations, from }) {
      // `missed` takes the lowest `after` of the list, which would be Infinity for an empty one.
      if (!Array.isArray(conversations) || !conversations.length) throw new WrongRequest('No conversations');
      const asked = conversations.map(({ id, after, upTo }) => ({
        id: text(id),
        after: number(after),
        upTo: number(upTo),
      }));
      return server.messages.missed(client, { conversations: asked, from: number(from) });
    },

    next: (client, { after }) => client.next(after === undefined ? undefined : number(after)),

    forget({ userId }, { id }) {
      server.messages.forget(userId, text(id));
      return {};
    },

    mCode: ({ userId }) => ({ code: issueMCode(record, userId) }),
  };
}

/**
 * Envelopes know further types, such as `push` for notices, but clients can't address those.
 */
function conversationOf({ chatType, id }: Partial<Conversation>): Conversation {
  if (chatType !== 'chat' && chatType !== 'groupchat') throw new WrongRequest('chatType is unknown');
  return { chatType, id: text(id) };
}
