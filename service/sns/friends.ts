import { saysRefusedWords } from '../clientApi/nickname';
import type { Account } from '../record';
import { PAGE_SIZE } from '../record/page';
import { siteOf } from '../record/sites';
import { Refusal } from '../refusal';
import { toId, wrongRequest, type Call, type Operation, type Operations } from './call';
import { RESULT } from './codes';
import type { FriendRequests } from './friendRequests';
import { publicInfo } from './users';

/** `result` of a request to become friends, and of the answer to one. */
const ADD = { friends: 0, asked: 1, alreadyFriends: 5, blocked: 6 };
const REPLY = { friends: 0, expired: 1, alreadyFriends: 5 };

export function friendOperations(requests: FriendRequests): Operations<'IFriend'> {
  function friendOf({ context, account }: Call, id: string): string {
    if (!context.record.friends.are(account.id, id)) throw new Refusal(RESULT.notFriends, 'The user is no friend');
    return id;
  }

  function other(call: Call, name: string): Account {
    const account = call.context.record.accounts.get(call.id(name));
    if (!account || account.id === call.account.id) throw new Refusal(RESULT.unknownUser, 'Nobody else has this id');
    return account;
  }

  function join({ context, account }: Call, otherId: string): void {
    const { changes, friends } = context.record;
    changes.run(() => {
      friends.join(account.id, otherId);
      for (const ids of [
        [account.id, otherId],
        [otherId, account.id],
      ] as const) {
        if (requests.isWaiting(...ids)) requests.accept(...ids);
      }
    });
  }

  const addFriend: Operation<{ result: number }> = (call) => {
    call.checkPhone();
    const { friends } = call.context.record;
    const { id: userId } = call.account;
    const { id, privacyFlags } = other(call, 'frdUID');
    const note = call.text('verifyNote', 50);
    if (saysRefusedWords(note)) throw new Refusal(RESULT.refusedNote, 'The note has refused words');
    if (friends.are(userId, id)) return { result: ADD.alreadyFriends };
    if (friends.hasBlocked(userId, id) || friends.hasBlocked(id, userId)) return { result: ADD.blocked };
    if (privacyFlags.startsWith('1') && !requests.isWaiting(id, userId)) {
      requests.add(userId, id, note);
      return { result: ADD.asked };
    }
    join(call, id);
    return { result: ADD.friends };
  };

  const block =
    (blocked: boolean): Operation =>
    (call) => {
      call.context.record.friends.block(call.account.id, other(call, 'blkUID').id, blocked);
      return {};
    };

  return {
    getUserFrdInfoList(call) {
      const otherSites = call.number('crossSite') === 1;
      const { version, total, entries } = call.page((page) =>
        call.context.record.friends.list(call.account.id, { ...page, otherSites }),
      );
      const userFrdInfoList = entries.map(({ account, remark, gone }) => {
        const { userID: frdUID, ...info } = publicInfo(call, account);
        const region = { nationalCode: account.country };
        return {
          frdUID,
          ...info,
          region,
          remarkName: remark,
          state: Number(gone),
          relation: gone ? -1 : 0,
          userType: 0,
        };
      });
      return { newVersion: version, totalNum: total, userFrdInfoList };
    },

    addFriend,
    addFriendV2: addFriend,

    replyAddFrd(call) {
      const { id } = other(call, 'frdUID');
      if (call.number('reply') !== 1) throw wrongRequest('Only yes is an answer');
      if (call.context.record.friends.are(call.account.id, id)) return { result: REPLY.alreadyFriends };
      if (!requests.isWaiting(id, call.account.id)) return { result: REPLY.expired };
      join(call, id);
      return { result: REPLY.friends };
    },

    getFrdNotifyList(call) {
      const { account, context } = call;
      const since = call.number('lastUpdateTime');
      const country = call.text('frdrCY');
      const changed = requests.list(account.id, since, PAGE_SIZE);
      const frdAddNotifyList = changed.flatMap(({ senderId, receiverId, note, time, state, deleted }) => {
        const isSender = senderId === account.id;
        const friend = context.record.accounts.get(isSender ? receiverId : senderId)!;
        // Each site's server knows of its own people.
        if (country && friend.site !== siteOf(country)) return [];
        const { userID: frdUID, imageURL: frdImageURL, nickName: frdNickName } = publicInfo(call, friend);
        return {
          frdUID,
          frdImageURL,
          frdImageURLDownload: frdImageURL,
          frdNickName,
          frdPhoneDigest: '',
          notifiedSide: isSender ? 0 : 1,
          frdAddNotes: deleted ? undefined : [{ note, sendTime: time, type: state }],
          deleteBySelf: deleted,
          frdOrigin: { rCY: friend.country, siteID: friend.site },
          myOrigin: { rCY: account.country, siteID: account.site },
        };
      });
      const lastUpdateTime = String(changed.at(-1)?.version ?? (since || ''));
      return { lastUpdateTime, hasMore: Number(changed.length === PAGE_SIZE), frdAddNotifyList };
    },

    delFrdNotifyList(call) {
      for (const { frdUID, notifiedSide, deleteBySelf } of call.records('delFrdAddNotifyList')) {
        requests.remove(call.account.id, toId(frdUID), Number(notifiedSide) === 0, Number(deleteBySelf) === 1);
      }
      return {};
    },

    delFriend(call) {
      call.context.record.friends.part(call.account.id, friendOf(call, call.id('frdUID')));
      return {};
    },

    updateUserFrdSettings(call) {
      const { friends } = call.context.record;
      friends.remark(call.account.id, friendOf(call, call.id('frdUID')), call.text('remarkName', 50));
      return {};
    },

    addBlackList: block(true),
    delBlackList: block(false),

    getUserSNSInfo: ({ account }) => ({ userSNSInfo: { privacySetFlags: account.privacyFlags } }),

    updateUserSNSInfo(call) {
      const privacyFlags = call.text('privacySetFlags');
      if (!/^\d{5,20}$/.test(privacyFlags)) throw wrongRequest('privacySetFlags are no flags');
      call.context.record.accounts.change(call.account.id, { privacyFlags });
      return {};
    },
  };
}
