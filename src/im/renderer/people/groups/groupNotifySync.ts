/*
 * Keeps the stored group requests, and what the store shows of them, in line with the server. A
 * full run shows the stored rows, fetches the server's entries, fills in missing names, saves
 * groups, people and requests, and shows the rows again. The display is built from the database,
 * so whatever changes the rows has to call `show()` afterwards. The entries are filled in place as
 * they pass from step to step, and the answers about groups are shared between fetching and
 * storing.
 */
import { serial } from '@/common/serial';
import { i18n } from '@/langs';
import { ASSISTANT_CONVERSATION_ID, CHAT_TYPE } from '../../../common/messageValues';
import type { SnsClient } from '../../sns/client';
import type { GroupNotifyEntry, SnsAnswer } from '../../sns/operations';
import { conversationRow } from '../../store/conversations';
import type { FriendNotify } from '../friendNotify';
import { GROUP_PICTURE } from '../headInfo';
import { timeOf } from '../names';
import { getOtherUserInfo, SITES } from '../otherSites';
import type { SocialParts } from '../parts';
import { assistantMessage, NOTIFY_TYPE } from './groupNotify';
import type { GroupService } from './groupService';

/** So many are enough for one run. */
const ENOUGH = 100;
/**
 * The state a group gets when an invitation into it arrives and it has no row yet.
 */
const GONE = 1;
/**
 * Requests that have been approved wait for nobody, so they are fetched but not stored.
 */
const APPROVED: readonly number[] = [NOTIFY_TYPE.CODE_APPROVED, NOTIFY_TYPE.JOIN_APPROVED];

/**
 * Undefined when the server gave no answer. That is kept in the map as well, so the group is not
 * asked for again in the same run.
 */
type FoundGroup = SnsAnswer<'IGroup/findGroup'> | undefined;

/**
 * Tells requests apart by group, initiator and the person to be added. Ids 5 and 7 without a third
 * give `5,7,`, whether they come as numbers or as text.
 */
const keyOf = ({ grpID, initiatorUID, chgUserID = '' }: GroupNotifyEntry) => [grpID, initiatorUID, chgUserID].join();

/** Keeps the invitations into groups, and those who want to join the user's own, in step with the server. */
export class GroupNotifySync {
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
      // What is stored appears at once, before the server has answered.
      await this.show();
      const groups = new Map<string, FoundGroup>();
      const fetched = await this.#fetch(groups);
      await this.#complete(fetched);
      // The approved ones have counted towards ENOUGH until here; none of the storing steps gets
      // them.
      const waiting = fetched.filter(({ action }) => !APPROVED.includes(action));
      // Comes before the requests are stored, because it also fills in the `grpName` that is saved
      // with them.
      await this.#storeGroups(waiting, groups);
      await this.#storePeople(waiting);
      await this.#storeNotifies(waiting);
      await this.show();
    });
  }

  /** True when the server has deleted them. */
  async delGrpNotifyList(delGroupNotifyList: readonly object[]): Promise<boolean> {
    // Any answer counts as success, whatever it holds.
    return Boolean(await this.sns.ask('IGroup/delGrpNotifyList', { delGroupNotifyList, isForce: 1 }));
  }

  /** Nobody can join the group any more. */
  async delGrpApplication(groupId: string): Promise<void> {
    await this.parts.database.deleteGroupNotifiesOf(groupId);
    // The last application may have gone with these rows, and then the assistant's conversation
    // has to go too.
    await this.show();
  }

  /** Shows what is stored. While somebody wants to join, the group assistant stands among the conversations. */
  async show(): Promise<void> {
    const { database, store } = this.parts;
    const rows = await database.queryGroupNotifies();
    // Newest first. Filtering keeps this order, so the first application below is the newest one.
    rows.sort((a, b) => timeOf(b.send_time) - timeOf(a.send_time));
    const applications = rows.filter(({ type }) => type !== NOTIFY_TYPE.INVITATION);
    store.insertGrpInviteNotify(rows.filter(({ type }) => type === NOTIFY_TYPE.INVITATION));
    store.insertNewGroupNotifyList(applications);
    await this.friendNotify.getUnreadNum();
    const [newest] = applications;
    if (!newest) {
      store.removeConversation(ASSISTANT_CONVERSATION_ID);
      return database.deleteAssistantConversation();
    }
    // The unread number is that of the applications still marked 0: marks of 0, 0 and 1 give 2.
    store.updateConversationListSpec({
      userId: ASSISTANT_CONVERSATION_ID,
      userName: i18n.t('IM_MODULE.OV_Group_Assistant'),
      chatType: CHAT_TYPE.ASSISTANT,
      lastMessage: assistantMessage(newest),
      lastMessageDate: timeOf(newest.send_time),
      msgUnreadNum: applications.filter(({ newly_recieved_notify }) => newly_recieved_notify === 0).length,
      groupType: newest.add_type ?? undefined,
    });
    // The row is made from the conversation as the store now holds it, so this has to follow the
    // update above, on which the `!` relies too.
    await database.saveConversation(conversationRow(store.conversationOf(ASSISTANT_CONVERSATION_ID)!));
  }

  /** What is about groups that are there. The server forgets the rest, and may have more then. */
  async #fetch(groups: Map<string, FoundGroup>): Promise<GroupNotifyEntry[]> {
    // Holds the invalid entries as well as the valid ones, so whatever a later reply repeats is
    // left out.
    const known = new Set<string>();
    const valid: GroupNotifyEntry[] = [];
    for (;;) {
      const reply = await this.sns.ask('IGroup/getGrpNotifyList', { withNotifiedList: 0 });
      const fresh = (reply?.groupNotifyList ?? []).filter((notify) => !known.has(keyOf(notify)));
      for (const notify of fresh) known.add(keyOf(notify));
      // A group is looked up once in a run, however many requests name it: entries for groups 5, 5
      // and 9 lead to two lookups, made side by side.
      const unknown = new Set(fresh.map(({ grpID }) => String(grpID)).filter((grpID) => !groups.has(grpID)));
      await Promise.all([...unknown].map(async (grpID) => groups.set(grpID, await this.sns.post('IGroup/findGroup', { grpID }))));
      // Without an answer nobody knows whether the group is there.
      const isGone = ({ grpID }: GroupNotifyEntry) => Number(groups.get(String(grpID))?.resultCode ?? 0) !== 0;
      // Actions below 19 are none of the types handled here, so they are deleted along with the
      // requests for groups that are gone.
      const invalid = fresh.filter((notify) => notify.action < NOTIFY_TYPE.INVITATION || isGone(notify));
      // The result does not matter here: the entries stay out of `valid` either way, and `known`
      // drops them if the server sends them again.
      if (invalid.length) await this.delGrpNotifyList(invalid);
      valid.push(...fresh.filter((notify) => !invalid.includes(notify)));
      // A reply with nothing new ends the loop even if the server claims to have more; otherwise
      // the same entries could come round forever. The limit is checked after a whole reply, so 90
      // valid entries followed by 30 give 120.
      if (!reply?.hasMore || !fresh.length || valid.length >= ENOUGH) return valid;
    }
  }

  /** Adds what only the servers of other sites know. */
  async #complete(notifies: GroupNotifyEntry[]): Promise<void> {
    const { siteId } = this.parts.root.userInfo;
    // Holds the same objects as `notifies`, so what is filled in through the map reaches the later
    // steps.
    const byKey = new Map(notifies.map((notify) => [keyOf(notify), notify]));
    for (const [site, rCY] of SITES) {
      // Another site is asked only if one of the initiators belongs to it.
      if (site === siteId || !notifies.some(({ initiatorSiteID }) => initiatorSiteID === site)) continue;
      const reply = await this.sns.ask('IGroup/getGrpNotifyList', { withNotifiedList: 0, rCY });
      for (const found of reply?.groupNotifyList ?? []) {
        const notify = byKey.get(keyOf(found));
        if (!notify) continue;
        // Only gaps are filled: a name that is there already wins, and an empty one counts as
        // missing.
        notify.userNickName ||= found.userNickName;
        notify.inviteNote ||= found.inviteNote;
        notify.grpName ||= found.grpName;
      }
    }
    const far = notifies.filter(({ chgUserID, chgUserSiteID }) => chgUserID && chgUserSiteID !== siteId);
    const { users } = await getOtherUserInfo(
      this.sns,
      far.map(({ chgUserID, chgUserSiteID: siteID }) => ({ id: String(chgUserID), siteID })),
    );
    for (const { userID, nickName, imageURL } of users) {
      // The same person may be wanted in several groups, so each matching entry gets the name and
      // picture.
      for (const notify of far.filter(({ chgUserID }) => String(chgUserID) === String(userID))) {
        notify.chgUserNickName ||= nickName;
        notify.chgUserImageUrl ||= imageURL;
      }
    }
  }

  /** A group that is unknown here gets its name and first members. */
  async #storeGroups(notifies: readonly GroupNotifyEntry[], groups: ReadonlyMap<string, FoundGroup>): Promise<void> {
    const { database } = this.parts;
    for (const notify of notifies) {
      const grpID = String(notify.grpID);
      // Without an answer there is neither a group nor members, and the name is left to the
      // fallback at the end of the loop.
      const { group, firstMemberList = [] } = groups.get(grpID)?.FindGroupRsp ?? {};
      notify.grpName ||= group?.grpName;
      // Asked anew for each entry: once an invitation has saved the group's row, later entries for
      // the same group skip this part.
      if (!(await database.queryGroup(grpID)).length) {
        const userList = firstMemberList.map((member) => ({ ...member, mbUID: String(member.mbUID), mbNickName: member.userNickname }));
        await database.saveGroupMembers({ grpID, userList });
        if (notify.action === NOTIFY_TYPE.INVITATION) {
          // The time of the invitation, not that of the group's founding.
          const createTime = String(timeOf(notify.operTime));
          await database.saveGroups([{ grpID, grpName: notify.grpName, state: GONE, createTime, imageURL: GROUP_PICTURE }]);
        }
      }
      // Called only if neither the request nor the server's answer about the group has given a
      // name.
      notify.grpName ||= await this.groupService.getGroupName(grpID);
    }
  }

  /** Whoever wants to know more of them asks the server of their site. */
  async #storePeople(notifies: readonly GroupNotifyEntry[]): Promise<void> {
    const { database } = this.parts;
    // A request names up to two people: who started it and who is to be added. If the second is
    // missing, the empty id drops that entry below.
    const people = notifies.flatMap((notify) => [
      {
        userId: String(notify.initiatorUID),
        nickName: notify.userNickName,
        imageUrl: notify.userImageURL,
        siteId: notify.initiatorSiteID,
        nationalCode: notify.initiatorRCY,
      },
      {
        userId: String(notify.chgUserID ?? ''),
        nickName: notify.chgUserNickName,
        imageUrl: notify.chgUserImageUrl,
        siteId: notify.chgUserSiteID,
        nationalCode: notify.chgUserRCY,
      },
    ]);
    // Each person is kept once; of several entries with the same id the last one counts.
    const unknown = new Map(people.filter(({ userId }) => userId).map((person) => [person.userId, person]));
    // Whoever has a row already keeps it unchanged.
    for (const { user_id } of await database.queryUsersByIds([...unknown.keys()])) unknown.delete(user_id!);
    // Stored one by one, so that a failure for one person does not keep the others out.
    for (const person of unknown.values()) {
      // Fails for whom somebody else has stored meanwhile.
      await database.insertSiteUsers([{ ...person, imageUrlDownload: person.imageUrl }]).catch(() => undefined);
    }
  }

  /** What was seen already stays seen. */
  async #storeNotifies(notifies: readonly GroupNotifyEntry[]): Promise<void> {
    const { database } = this.parts;
    // Has to be read before saving, since the seen marks are taken from these rows.
    const stored = await database.queryGroupNotifies();
    await database.saveGroupNotifies(
      notifies.map((notify) => {
        // The ids and the time are turned into text once, for the comparison with the stored
        // columns as well as for the new row. Both must have the same form, or the next run would
        // not find the row again.
        const groupId = String(notify.grpID);
        const userId = String(notify.initiatorUID);
        const changeUserId = String(notify.chgUserID ?? '');
        const sendTime = String(timeOf(notify.operTime));
        // The time is part of the match: if the same person asks again later, that is a new
        // request and starts with 0, unseen.
        const known = stored.find(
          ({ group_id, user_id, change_user_id, send_time }) =>
            group_id === groupId && user_id === userId && change_user_id === changeUserId && send_time === sendTime,
        );
        return {
          type: notify.action,
          userId,
          userNickname: notify.userNickName,
          userImageUrl: notify.userImageURL,
          newlyRecievedNotify: known?.newly_recieved_notify ?? 0,
          groupId,
          groupName: notify.grpName,
          sendTime,
          changeUserId,
          changeUserNickName: notify.chgUserNickName,
          changeUserImageUrl: notify.chgUserImageUrl,
          addType: notify.addType,
          inviteNote: notify.inviteNote,
          initiatorSiteId: notify.initiatorSiteID,
          initiatorNationalCode: notify.initiatorRCY,
          chgUserSiteId: notify.chgUserSiteID,
          chgUserNationalCode: notify.chgUserRCY,
        };
      }),
    );
  }
}
