/*
 * Copies the server's group requests into the database and from there into the store. A run
 * fetches entries in rounds, fills their gaps from other sites and from the answers about their
 * groups, then saves groups, people and requests. The steps share the same entry objects and write
 * missing names into them, so a later step relies on what an earlier one added. show() brings the
 * database rows into the store's lists, and it also updates or removes the group assistant's
 * conversation.
 */
import { serial } from '@/common/serial';
import { i18n } from '@/langs';
import type { GROUP_NOTIFY, Whole } from '../../../../common/databaseRecords';
import { ASSISTANT_CONVERSATION_ID, CHAT_TYPE, GONE } from '../../../../common/messageValues';
import type { SnsClient } from '../../../sns/client';
import type { GroupRequestEntry, SnsAnswer } from '@/common/socialNetwork';
import { conversationRow } from '../../../store/conversations';
import type { FriendNotify } from '../../friendNotify';
import { GROUP_PICTURE } from '../../headInfo';
import { timeOf } from '../../names';
import { getOtherUserInfo, SITES } from '../../otherSites';
import type { SocialParts } from '../../parts';
import type { GroupService } from '../groupService';
import { assistantMessage, REQUEST_TYPE } from './request';

/** So many are enough for one run. */
const ENOUGH = 100;
/**
 * Entries of these types need no yes from the user, so a fetch does not store them.
 */
const APPROVED: readonly number[] = [REQUEST_TYPE.CODE_APPROVED, REQUEST_TYPE.JOIN_APPROVED];

type FoundGroup = SnsAnswer<'IGroup/findGroup'> | undefined;

/**
 * Identifies a request by group, initiator and the person brought along, without its type or time.
 * Joining makes text of the ids, so 7 and '7' give the same key: group 7 and initiator 12 with
 * nobody brought along give "7,12,".
 */
const keyOf = ({ grpID, initiatorUID, chgUserID = '' }: GroupRequestEntry) => [grpID, initiatorUID, chgUserID].join();

/**
 * Keeps the invitations into groups, and those who want to join the user's own, in step with the server. There, and in the
 * database, both are a `notify`.
 */
export class RequestSync {
  /**
   * Just getGrpNotifyList goes through this queue. show() and delGrpNotifyList() are called from
   * inside a run, so they stay outside it.
   */
  readonly #inTurn = serial();

  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'store' | 'root' | 'database'>,
    private readonly groupService: GroupService,
    private readonly friendNotify: FriendNotify,
  ) {}

  /** Fetches what waits for the user's yes. */
  getGrpNotifyList(): Promise<void> {
    return this.#inTurn(async () => {
      // Puts the stored requests on screen before the first network call; the show() at the end
      // adds what the run has brought.
      await this.show();
      // Holds the findGroup answers of this run. #fetch fills it to tell which groups exist, and
      // #storeGroups takes names and members from it without asking again.
      const groups = new Map<string, FoundGroup>();
      const fetched = await this.#fetch(groups);
      await this.#complete(fetched);
      const waiting = fetched.filter(({ action }) => !APPROVED.includes(action));
      // Has to run before #storeRequests, which saves the group names that are filled in here.
      await this.#storeGroups(waiting, groups);
      await this.#storePeople(waiting);
      await this.#storeRequests(waiting);
      await this.show();
    });
  }

  /** True when the server has deleted them. */
  async delGrpNotifyList(delGroupNotifyList: readonly object[]): Promise<boolean> {
    return Boolean(await this.sns.ask('IGroup/delGrpNotifyList', { delGroupNotifyList, isForce: 1 }));
  }

  /** Nobody can join the group any more. */
  async delGrpApplication(groupId: string): Promise<void> {
    await this.parts.database.deleteGroupNotifiesOf(groupId);
    await this.show();
  }

  /** Shows what is stored. While somebody wants to join, the group assistant stands among the conversations. */
  async show(): Promise<void> {
    const { database, store } = this.parts;
    const rows = await database.queryGroupNotifies();
    rows.sort((a, b) => timeOf(b.send_time) - timeOf(a.send_time));
    // Approved and expired requests count as well, so the assistant's conversation remains until
    // the last of these rows is deleted, not merely until all are answered.
    const applications = rows.filter(({ type }) => type !== REQUEST_TYPE.INVITATION);
    store.insertGrpInviteNotify(rows.filter(({ type }) => type === REQUEST_TYPE.INVITATION));
    store.insertNewGroupNotifyList(applications);
    await this.friendNotify.getUnreadNum();
    // The rows are sorted newest first, so the first application is the one the conversation
    // quotes.
    const [newest] = applications;
    if (!newest) {
      store.removeConversation(ASSISTANT_CONVERSATION_ID);
      return database.deleteAssistantConversation();
    }
    store.updateConversationListSpec({
      userId: ASSISTANT_CONVERSATION_ID,
      userName: i18n.t('IM_MODULE.OV_Group_Assistant'),
      chatType: CHAT_TYPE.ASSISTANT,
      lastMessage: assistantMessage(newest),
      lastMessageDate: timeOf(newest.send_time),
      msgUnreadNum: applications.filter(({ newly_recieved_notify }) => newly_recieved_notify === 0).length,
      groupType: newest.add_type ?? undefined,
    });
    // Reads the conversation back from the store, so the update above must come first.
    await database.saveConversation(conversationRow(store.conversationOf(ASSISTANT_CONVERSATION_ID)!));
  }

  /** What is about groups that are there. The server forgets the rest, and may have more then. */
  async #fetch(groups: Map<string, FoundGroup>): Promise<GroupRequestEntry[]> {
    // Keys of the entries handled in this run. The request below has the same parameters in each
    // round, so a reply may repeat earlier entries; without this set they would be added twice.
    const known = new Set<string>();
    const valid: GroupRequestEntry[] = [];
    for (;;) {
      const reply = await this.sns.ask('IGroup/getGrpNotifyList', { withNotifiedList: 0 });
      const fresh = (reply?.groupNotifyList ?? []).filter((request) => !known.has(keyOf(request)));
      for (const request of fresh) known.add(keyOf(request));
      // Asks for a group once per run, however many requests name it. A missing answer is put into
      // the map too, so it is not asked for again in the next round.
      const unknown = new Set(fresh.map(({ grpID }) => String(grpID)).filter((grpID) => !groups.has(grpID)));
      await Promise.all([...unknown].map(async (grpID) => groups.set(grpID, await this.sns.post('IGroup/findGroup', { grpID }))));
      // Without an answer nobody knows whether the group is there.
      const isGone = ({ grpID }: GroupRequestEntry) => Number(groups.get(String(grpID))?.resultCode ?? 0) !== 0;
      // Types below 19 are none that this code handles. An entry of type 5 is deleted on the
      // server just like one whose group is gone.
      const invalid = fresh.filter((request) => request.action < REQUEST_TYPE.INVITATION || isGone(request));
      if (invalid.length) await this.delGrpNotifyList(invalid);
      valid.push(...fresh.filter((request) => !invalid.includes(request)));
      // Ends when the server has no more or does not reply, when a round brings nothing new, or
      // when enough is collected. The middle condition stops a server that keeps reporting more. A
      // round is taken whole, so 90 entries and then 30 give 120.
      if (!reply?.hasMore || !fresh.length || valid.length >= ENOUGH) return valid;
    }
  }

  /** Adds what only the servers of other sites know. */
  async #complete(requests: GroupRequestEntry[]): Promise<void> {
    const { siteId } = this.parts.root.userInfo;
    const byKey = new Map(requests.map((request) => [keyOf(request), request]));
    for (const [site, rCY] of SITES) {
      // Skips the user's own site, which #fetch has asked already, and sites from which no
      // initiator comes.
      if (site === siteId || !requests.some(({ initiatorSiteID }) => initiatorSiteID === site)) continue;
      const reply = await this.sns.ask('IGroup/getGrpNotifyList', { withNotifiedList: 0, rCY });
      for (const found of reply?.groupNotifyList ?? []) {
        const request = byKey.get(keyOf(found));
        // The other site may list requests that are not part of this run; they are ignored.
        if (!request) continue;
        // Fills gaps only: a value from the first reply wins, while an empty string counts as
        // missing.
        request.userNickName ||= found.userNickName;
        request.inviteNote ||= found.inviteNote;
        request.grpName ||= found.grpName;
      }
    }
    // People brought along from another site. Those without a site are included, since undefined
    // differs from the user's own.
    const far = requests.filter(({ chgUserID, chgUserSiteID }) => chgUserID && chgUserSiteID !== siteId);
    const { users } = await getOtherUserInfo(
      this.sns,
      far.map(({ chgUserID, chgUserSiteID: siteID }) => ({ id: String(chgUserID), siteID })),
    );
    for (const { userID, nickName, imageURL } of users) {
      // One person may have been brought to several groups, so all their requests are filled.
      for (const request of far.filter(({ chgUserID }) => String(chgUserID) === String(userID))) {
        request.chgUserNickName ||= nickName;
        request.chgUserImageUrl ||= imageURL;
      }
    }
  }

  /** A group that is unknown here gets its name and first members. */
  async #storeGroups(requests: readonly GroupRequestEntry[], groups: ReadonlyMap<string, FoundGroup>): Promise<void> {
    const { database } = this.parts;
    for (const request of requests) {
      const grpID = String(request.grpID);
      const { group, firstMemberList = [] } = groups.get(grpID)?.FindGroupRsp ?? {};
      request.grpName ||= group?.grpName;
      // A group the database already has is left alone, so a new request can't overwrite its
      // stored state.
      if (!(await database.queryGroup(grpID)).length) {
        const userList = firstMemberList.map((member) => ({ ...member, mbUID: String(member.mbUID), mbNickName: member.userNickname }));
        await database.saveGroupMembers({ grpID, userList });
        // Only an invitation adds a group row here, marked GONE. For other types just the members
        // are saved.
        if (request.action === REQUEST_TYPE.INVITATION) {
          const createTime = String(timeOf(request.operTime));
          await database.saveGroups([{ grpID, grpName: request.grpName, state: GONE, createTime, imageURL: GROUP_PICTURE }]);
        }
      }
      // The last resort for the name, after the entry itself and the findGroup answer.
      request.grpName ||= await this.groupService.getGroupName(grpID);
    }
  }

  /** Whoever wants to know more of them asks the server of their site. */
  async #storePeople(requests: readonly GroupRequestEntry[]): Promise<void> {
    const { database } = this.parts;
    const people = requests.flatMap((request) => [
      {
        userId: String(request.initiatorUID),
        nickName: request.userNickName,
        imageUrl: request.userImageURL,
        siteId: request.initiatorSiteID,
        nationalCode: request.initiatorRCY,
      },
      {
        userId: String(request.chgUserID ?? ''),
        nickName: request.chgUserNickName,
        imageUrl: request.chgUserImageUrl,
        siteId: request.chgUserSiteID,
        nationalCode: request.chgUserRCY,
      },
    ]);
    // Drops the empty id of requests without a second person and keeps one record per id. If
    // somebody occurs twice, the last record wins.
    const unknown = new Map(people.filter(({ userId }) => userId).map((person) => [person.userId, person]));
    // People already stored are taken out, so their data is not changed here.
    for (const { user_id } of await database.queryUsersByIds([...unknown.keys()])) unknown.delete(user_id!);
    for (const person of unknown.values()) {
      // Fails for whom somebody else has stored meanwhile.
      await database.insertSiteUsers([{ ...person, imageUrlDownload: person.imageUrl }]).catch(() => undefined);
    }
  }

  /** What was seen already stays seen. */
  async #storeRequests(requests: readonly GroupRequestEntry[]): Promise<void> {
    const { database } = this.parts;
    const stored = await database.queryGroupNotifies();
    await database.saveGroupNotifies(
      requests.map((request) => {
        const groupId = String(request.grpID);
        const userId = String(request.initiatorUID);
        const changeUserId = String(request.chgUserID ?? '');
        const sendTime = String(timeOf(request.operTime));
        // Ids and time are turned into strings above because the stored columns are compared
        // strictly. The time is part of the match: a request seen with time '1000' keeps its 1,
        // while the same people asking again at '2000' start at 0 and count as unread.
        const known = stored.find(
          ({ group_id, user_id, change_user_id, send_time }) =>
            group_id === groupId && user_id === userId && change_user_id === changeUserId && send_time === sendTime,
        );
        return {
          type: request.action,
          userId,
          userNickname: request.userNickName,
          userImageUrl: request.userImageURL,
          newlyRecievedNotify: known?.newly_recieved_notify ?? 0,
          groupId,
          groupName: request.grpName,
          sendTime,
          changeUserId,
          changeUserNickName: request.chgUserNickName,
          changeUserImageUrl: request.chgUserImageUrl,
          addType: request.addType,
          inviteNote: request.inviteNote,
          initiatorSiteId: request.initiatorSiteID,
          initiatorNationalCode: request.initiatorRCY,
          chgUserSiteId: request.chgUserSiteID,
          chgUserNationalCode: request.chgUserRCY,
        } satisfies Whole<typeof GROUP_NOTIFY>;
      }),
    );
  }
}
