import { serial } from '@/common/serial';
import type { FRIEND_NOTIFY, Whole } from '../../common/databaseRecords';
import type { FriendNotifyRecord } from '../records';
import type { SnsClient } from '../sns/client';
import type { FriendRequestEntry } from '@/common/socialNetwork';
import { ACCEPTED, canBeAccepted, type FriendNotify } from './friendNotify';
import { timeOf } from './names';
import type { SocialParts } from './parts';

const NO_FRIEND = -1;

/** Keeps the friend requests in step with the servers of both sides. */
export class FriendNotifySync {
  readonly #inTurn = serial();

  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database'>,
    private readonly friendNotify: FriendNotify,
  ) {}

  /** Fetches what has changed. All requests, the latest first, which the store holds, too. */
  getFrdNotifyAsync(): Promise<readonly FriendNotifyRecord[]> {
    return this.#inTurn(async () => {
      const { database, store } = this.parts;
      for (const { frdId, type } of await this.friendNotify.getLocalMsgNotify()) {
        const isAccepted = type === 0 && store.contactList.some(({ frdUID }) => frdUID === frdId);
        if (isAccepted) await database.setFriendNotify({ frdId, type: ACCEPTED, newlyRecievedNotify: 1 });
      }
      store.updateNewFriendInviteList(await this.friendNotify.getLocalMsgNotify());
      const times: Record<string, string> = {};
      await this.#store(await this.#fetchAll(times));
      store.updateLastUpdateTime(times);
      store.updateNewFriendInviteList(await this.friendNotify.getLocalMsgNotify());
      await this.friendNotify.getUnreadNum();
      return store.newFriendInviteList;
    });
  }

  async #fetchAll(times: Record<string, string>): Promise<FriendRequestEntry[]> {
    const home = (await this.#changes(times, this.parts.root.userInfo.siteId)) ?? [];
    const siteOf = ({ frdOrigin, myOrigin }: FriendRequestEntry) =>
      frdOrigin && myOrigin && frdOrigin.siteID !== myOrigin.siteID ? frdOrigin.siteID : undefined;
    const entries = home.filter((entry) => siteOf(entry) === undefined);
    for (const site of new Set(home.map(siteOf))) {
      if (site === undefined) continue;
      const known = home.filter((entry) => siteOf(entry) === site);
      // The other side's server knows best. Without its answer the user's own has to do.
      entries.push(...((await this.#changes(times, site, known[0]!.frdOrigin!.rCY)) ?? known));
    }
    return entries;
  }

  /** What has changed on a site since it was last asked; nothing without an answer. */
  async #changes(times: Record<string, string>, site = 0, frdrCY?: string): Promise<FriendRequestEntry[] | undefined> {
    const entries: FriendRequestEntry[] = [];
    for (let since = this.parts.store.lastUpdateTime[site]; ; ) {
      const reply = await this.sns.ask('IFriend/getFrdNotifyList', { lastUpdateTime: since, frdrCY });
      if (!reply) return entries.length ? entries : undefined;
      entries.push(...(reply.frdAddNotifyList ?? []));
      const next = String(reply.lastUpdateTime ?? '');
      const isNew = next !== '' && next !== since;
      if (isNew) times[site] = since = next;
      if (!reply.hasMore || !isNew) return entries;
    }
  }

  /** Of several requests between the same two people the newest counts. */
  async #store(entries: FriendRequestEntry[]): Promise<void> {
    const { database } = this.parts;
    if (!entries.length) return;
    await this.#storeStrangers(entries);
    const stored = new Map(
      (await database.queryFriendNotifies()).map(({ user_id, notifiedSide, send_time, newly_recieved_notify }) => [
        user_id!,
        { side: Number(notifiedSide), time: timeOf(send_time), isSeen: newly_recieved_notify === 1 },
      ]),
    );
    for (const { frdUID, frdAddNotes, deleteBySelf, notifiedSide, ...person } of entries) {
      const frdId = String(frdUID);
      const before = stored.get(frdId);
      const { type, sendTime = '', note = '' } = frdAddNotes?.at(-1) ?? {};
      if (type === undefined) {
        if (Number(deleteBySelf) !== 1 || before?.side !== notifiedSide) continue;
        stored.delete(frdId);
        await database.deleteFriendNotify(frdId);
        continue;
      }
      const time = timeOf(sendTime);
      if (before && time < before.time) continue;
      const isSame = before?.side === notifiedSide && before.time === time;
      const isSeen = !canBeAccepted({ type, notifiedSide }) || (isSame && before.isSeen);
      stored.set(frdId, { side: notifiedSide, time, isSeen });
      await database.saveFriendNotify({
        frdId,
        imageUrl: person.frdImageURL ?? '',
        nickName: person.frdNickName ?? '',
        imageUrlDownload: person.frdImageURLDownload ?? '',
        phoneDigest: person.frdPhoneDigest ?? '',
        type,
        notifiedSide,
        sendTime,
        newlyRecievedNotify: isSeen ? 1 : 0,
      } satisfies Whole<typeof FRIEND_NOTIFY>);
      if (note && !isSame) await database.insertFriendNotifyNote({ userID: frdId, note, sender: frdId, type, sendTime });
    }
  }

  async #storeStrangers(entries: FriendRequestEntry[]): Promise<void> {
    const { database, root } = this.parts;
    const people = new Map(entries.map((entry) => [String(entry.frdUID), entry]));
    for (const { user_id } of await database.queryUsersByIds([...people.keys()])) people.delete(user_id!);
    await database.saveUsers(
      [...people].map(([userId, { frdImageURL = '', frdNickName = '', frdOrigin }]) => ({
        userId,
        imageUrl: frdImageURL,
        nickName: frdNickName,
        remarkName: '',
        isFriend: NO_FRIEND,
        blackList: 0,
        relation: NO_FRIEND,
        nationalCode: frdOrigin?.rCY || root.userInfo.countryCode,
        siteId: frdOrigin?.siteID || root.userInfo.siteId,
      })),
    );
  }
}
