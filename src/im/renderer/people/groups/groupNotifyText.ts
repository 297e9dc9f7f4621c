/*
 * Puts notices about groups into translated lines for the chat. A notice about members first
 * updates the stored group, then the names of the members and the operator are looked up, and its
 * `op` picks the sentence. Names come from the database; a `Source` made for each such notice asks
 * the server for the group or its members when they are needed, and remembers the answers. Notices
 * about the group itself are only worded, and nothing is stored for them here.
 */
import { i18n } from '@/langs';
import type { GroupNotice, MemberNotice } from '@/platform/im/common/types';
import type { SnsClient } from '../../sns/client';
import type { GroupInfo } from '../../sns/operations';
import { fetchChanges } from '../../sns/pages';
import { isNoNickName } from '../names';
import { getOtherUserInfo } from '../otherSites';
import type { SocialParts } from '../parts';

type Content = MemberNotice['content'];

/** `content.op` of a member notice. */
const OP = {
  CREATED: '0',
  DISMISSED: '1',
  REMOVED: '2',
  JOINED: '3',
  INVITED: '4',
  SCANNED: '5',
  LEFT: '6',
  /** Whoever reads it has invited the others. */
  OWN: '8',
  SEARCHED: '13',
  LINKED: '14',
};
/** The kinds of groups whose notices are shown. */
const SHOWN_TYPES = ['0', '1', '5'];
/**
 * The `content.joinMode` that a SEARCHED notice must have, in a group of type 5, to get a line.
 */
const CLASS_SEARCH = '2';
/**
 * `op` of a notice about the group itself. These are numbers while the ops for members are text,
 * so each is converted before it is compared.
 */
const GROUP_OP = { DISMISSED: 1, CHANGED: 2, NEW_MANAGER: 3 };

const INVITES = 'OV_Notify_Invites';
/**
 * An op without an entry gets no line. SEARCHED has none because its sentence is made separately.
 */
const MEMBER_TEXTS: Record<string, string> = {
  [OP.CREATED]: 'OV_Message_InitiatGroupChat',
  [OP.DISMISSED]: 'OV_Notify_disbanded_The_Group',
  [OP.REMOVED]: 'OV_Notify_Was_Moved_Out_Of_The_Group',
  [OP.JOINED]: INVITES,
  [OP.INVITED]: INVITES,
  [OP.SCANNED]: 'OV_Notify_Joined_The_Group_By_Scan',
  [OP.LEFT]: 'OV_Notify_Quited_The_Group',
  7: INVITES,
  [OP.OWN]: INVITES,
  [OP.LINKED]: INVITES,
};
/** What the user has done is a sentence of its own: in most languages the verb changes with the person. */
const OWN_TEXTS: Record<string, string> = {
  [INVITES]: 'OV_Notify_You_Invites',
  [MEMBER_TEXTS[OP.CREATED]!]: 'OV_Message_You_InitiatGroupChat',
  [MEMBER_TEXTS[OP.REMOVED]!]: 'OV_Notify_You_Moveout',
};

const t = (key: string, values?: (string | string[])[]) => i18n.t(`IM_MODULE.${key}`, values);

/** What is known of a notice's group. The server is asked once, and only when something is missing. */
interface Source {
  /**
   * Gives an empty object when the server does not answer, so each field has to be taken as
   * possibly missing.
   */
  group(): Promise<Partial<GroupInfo>>;
  /** Stores what the group's members are called. */
  members(): Promise<void>;
}

/** Turns the notices about groups into the sentences that their chats show. */
export class GroupNotifyText {
  constructor(
    private readonly sns: SnsClient,
    private readonly parts: Pick<SocialParts, 'root' | 'database'>,
  ) {}

  /** Brings the stored group up to date first. Empty: the notice is not shown. */
  async buildMemberNotifyText({ content }: Pick<MemberNotice, 'content'>): Promise<string> {
    // Comes before the update, so notices from other kinds of groups leave the database as it is.
    if (!SHOWN_TYPES.includes(String(content.type))) return '';
    // One source serves the whole call: a group fetched for the update is used again for the names
    // and the operator.
    const source = this.#source(content.groupId);
    // Runs even if the text turns out empty, so a notice without a line still changes the stored
    // group.
    await this.#update(content, source);

    const members = await this.#named(content, source);
    if (!members.length) return '';
    const operatorId = await this.#operatorOf(content, source);
    const isMine = this.#isMe(operatorId);
    // The name in the notice is used only for an operator who is unknown; a known one without a
    // name stays empty here.
    const operator = (await this.#nameOf(operatorId, source)) ?? content.operatorName;
    // When somebody else acted and the user is among those concerned, the line speaks of the user
    // alone and leaves out the others. When the user acted, it counts as the user's deed and all
    // members are named.
    const isAboutMe = !isMine && members.some(({ id }) => this.#isMe(id));
    const names = isAboutMe ? [t('OV_Notify_Big_You')] : members.map(({ name }) => name);

    const op = String(content.op);
    // Takes the members' names rather than `names`, so others who joined along with the user are
    // still listed.
    if (op === OP.SEARCHED) {
      const isSearch = String(content.type) === '5' && String(content.joinMode) === CLASS_SEARCH;
      return isSearch ? t('OV_Message_Self_Join_Class_Search', [members.map(({ name }) => name)]) : '';
    }
    // A group that somebody else created with the user in it reads as an invitation, not as the
    // start of a chat.
    const key = op === OP.CREATED && isAboutMe ? INVITES : MEMBER_TEXTS[op];
    if (!key) return '';
    // If the user removes somebody, op 2 leads to `OV_Notify_You_Moveout`, which takes only the
    // names. Leaving, op 6, has no sentence of its own and uses the general one with the operator.
    // Op 8 counts as the user's deed whatever the operator's id.
    const own = (isMine || op === OP.OWN) && OWN_TEXTS[key];
    return own ? t(own, [names]) : t(key, [isNoNickName(operator), names]);
  }

  async buildGroupInfoNotifyText(notice: GroupNotice): Promise<string | undefined> {
    const { groupName, invite, operatorId, managerName } = notice;
    switch (Number(notice.op)) {
      case GROUP_OP.CHANGED: {
        // Without a new name the change is about invitations: '0' reads as off, any other value as
        // on. If `invite` is missing too, there is no text.
        if (!groupName) return invite && t(invite === '0' ? 'OV_group_invite_off' : 'OV_group_invite_on');
        if (this.#isMe(operatorId)) return t('OV_Message_modifyGroupName_you', [groupName]);
        // Only the database is asked here. The nickname is used, not the user's own remark, and
        // failing that the name in the notice.
        const [operator] = await this.parts.database.queryUserName(operatorId);
        return t('OV_Message_modifyGroupName_other', [
          isNoNickName(operator?.nick_name || notice.operatorName),
          groupName,
        ]);
      }
      case GROUP_OP.DISMISSED:
        return t('OV_Message_Group_Disbanded');
      case GROUP_OP.NEW_MANAGER:
        return this.isAboutSelf(notice)
          ? t('OV_Message_New_Manager_You')
          : t('OV_Message_New_Manager', [isNoNickName(managerName)]);
      // An `op` that is no number ends here too, as NaN matches no case.
      default:
        return undefined;
    }
  }

  isAboutSelf(notice: MemberNotice | GroupNotice): boolean {
    // A notice about the group itself concerns the user only when it makes them the manager.
    return notice.msgType === 'notify-groupmember'
      ? notice.content.userList.some(({ nickId }) => this.#isMe(nickId))
      : Number(notice.op) === GROUP_OP.NEW_MANAGER && this.#isMe(notice.managerId);
  }

  /** Whether the user has left the group, here or on another device. */
  isOwnLeaving(notice: MemberNotice | GroupNotice): boolean {
    // Being removed by somebody else has another op and does not count as leaving.
    return notice.msgType === 'notify-groupmember' && String(notice.content.op) === OP.LEFT && this.isAboutSelf(notice);
  }

  /** Brings the stored group to what the notice tells. */
  async #update({ op, groupId, userList }: Content, source: Source): Promise<void> {
    const { database } = this.parts;
    // Whoever has joined, the group counts as present again, even if an earlier notice had set its
    // state to 1.
    if ([OP.CREATED, OP.JOINED, OP.SEARCHED, OP.LINKED].includes(String(op))) {
      await database.setGroupState({ grpID: groupId, state: 0 });
    }
    // Only the user's own going changes the state; when others go, the group stays as it is.
    const isOut = [OP.REMOVED, OP.LEFT].includes(String(op)) && userList.some(({ nickId }) => this.#isMe(nickId));
    if (isOut) await database.setGroupState({ grpID: groupId, state: 1 });
    // Returns before the group is asked for, so this step makes no request for a group just
    // created or dismissed.
    if ([OP.CREATED, OP.DISMISSED].includes(String(op))) return;
    const { crossSite } = await source.group();
    // If the server has not told it, the stored value stays.
    if (crossSite !== undefined) await database.setCrossSite(groupId, crossSite);
  }

  /** Those whom the notice is about, without the nameless that nobody knows. */
  async #named({ userList }: Content, source: Source): Promise<{ id: string; name: string }[]> {
    const named: { id: string; name: string }[] = [];
    for (const { nickId, nickName } of userList) {
      // An empty name from the database is kept, so a known user without a name stays in the list.
      // An empty one in the notice becomes undefined, which drops a user whom nobody knows.
      const name = (await this.#nameOf(nickId, source)) ?? (nickName || undefined);
      if (name !== undefined) named.push({ id: String(nickId), name: isNoNickName(name) });
    }
    return named;
  }

  /**
   * Who acted depends on the op. For INVITED it is the group's manager, not the operator in the
   * notice. For LINKED the id is cut out of the first member's data: `{'inviter':123}` gives 123.
   * When nothing is found the id is empty, and the caller falls back on the operator's name in the
   * notice.
   */
  async #operatorOf({ op, operatorId, userList }: Content, source: Source): Promise<string> {
    if (String(op) === OP.INVITED) return String((await source.group()).grpManagerUID ?? '');
    // Something like `{'inviter':123}`, which is no JSON.
    if (String(op) === OP.LINKED) return /inviter\W+(\d+)/.exec(userList[0]?.data ?? '')?.[1] ?? '';
    return String(operatorId);
  }

  /** Nothing for a user who is known neither here nor among the group's members. */
  async #nameOf(userId: string, source: Source): Promise<string | undefined> {
    if (this.#isMe(userId)) return t('OV_Notify_You');
    if (!userId) return undefined;
    // Undefined means that there is no row, an empty string that the row has no name. A remark
    // goes before the nickname.
    const read = async () => {
      const [row] = await this.parts.database.queryUserName(userId);
      return row && (row.remark_name || row.nick_name || '');
    };
    const name = await read();
    if (name) return name;
    // Reached for a missing row and for an empty name alike. The second read sees what this has
    // stored; for further nameless users of the same notice the list is not fetched again.
    await source.members();
    return read();
  }

  #source(groupId: string): Source {
    // The promises themselves are kept, so a call made while the request is still running shares
    // it.
    let group: Promise<Partial<GroupInfo>> | undefined;
    let members: Promise<void> | undefined;
    const source: Source = {
      group: () =>
        (group ??= this.sns.ask('IGroup/getGroupInfo', { grpID: groupId }).then((reply) => reply?.groupInfo ?? {})),
      // Fetching the members needs the group's `rCY`, so the group is asked for first unless that
      // has been done.
      members: () => (members ??= source.group().then(({ rCY }) => this.#storeMembers(groupId, rCY))),
    };
    return source;
  }

  /**
   * Members of the user's own site bring their names along in the list. For those of other sites
   * only the ids are taken from it, and `getOtherUserInfo` supplies the rest.
   */
  async #storeMembers(grpID: string, rCY?: string): Promise<void> {
    const { database, root } = this.parts;
    const { entries } = await fetchChanges(
      this.sns,
      'IGroup/getGrpMemberList',
      { grpID, rCY, oldVersion: '' },
      (reply) => reply.grpMemberList,
    );
    const isNear = ({ siteID }: { siteID?: number }) => siteID === root.userInfo.siteId;
    const near = entries
      .filter(isNear)
      .map((member) => ({ ...member, userID: member.mbUIDStr, nickName: member.userNickname }));
    const far = entries.filter((member) => !isNear(member)).map(({ mbUIDStr: id, siteID }) => ({ id, siteID }));
    const users = [...near, ...(await getOtherUserInfo(this.sns, far)).users];

    // All stored users are read in one query, which spares a lookup for each member.
    const rows = await database.queryUsersByIds(users.map(({ userID }) => userID));
    const stored = new Map(rows.map((row) => [row.user_id, row]));
    for (const { userID, nickName, imageURL, imageURLDownload } of users) {
      const userId = String(userID);
      const row = stored.get(userId);
      // A new user is saved whole. One who is stored already only gets a nickname where there was
      // none, so no existing name is overwritten.
      if (!row) await database.saveUser({ userId, nickName, imageUrl: imageURL, imageUrlDownload: imageURLDownload });
      else if (!row.nick_name && nickName) await database.setUserNick({ userId, nickName });
    }
  }

  #isMe(userId: string | undefined): boolean {
    // A missing or empty id is never the user. The rest are compared as text, so a numeric id
    // matches too.
    return Boolean(userId) && String(userId) === this.parts.root.userInfo.userId;
  }
}
