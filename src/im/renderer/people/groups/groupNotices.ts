import { scopedLogger } from '@/framework/common/logger';
import { i18n } from '@/langs';
import {
  GROUP_OP,
  JOINED_BY_SEARCH,
  MEMBER_OP,
  type AnyGroupNotice,
  type GroupNotice,
  type GroupOp,
  type MemberNotice,
  type MemberOp,
  type ReceivedMessage,
} from '@/platform/im/common/types';
import { GONE, GROUP_TYPE } from '../../../common/messageValues';
import type { Session } from '../../session';
import type { GroupInfo } from '@/common/socialNetwork';
import type { ImsnsStore } from '../../store';
import { isNoNickName } from '../names';

const log = scopedLogger('msgHandlers', 'imsns');

type Content = MemberNotice['content'];

const { ADDED, ADDED_BY_MANAGER, ADDED_TOO, APPROVED, CREATED, DISMISSED, LEFT, OWN, REMOVED, SCANNED, SEARCHED } = MEMBER_OP;

/** The kinds of groups whose notices about members are shown. */
const SHOWN_TYPES = [GROUP_TYPE.CHAT, GROUP_TYPE.FAMILY, GROUP_TYPE.TEAM].map(String);

const INVITES = 'OV_Notify_Invites';
const MEMBER_TEXTS: Record<Exclude<MemberOp, typeof SEARCHED>, string> = {
  [CREATED]: 'OV_Message_InitiatGroupChat',
  [DISMISSED]: 'OV_Notify_disbanded_The_Group',
  [REMOVED]: 'OV_Notify_Was_Moved_Out_Of_The_Group',
  [ADDED]: INVITES,
  [ADDED_BY_MANAGER]: INVITES,
  [SCANNED]: 'OV_Notify_Joined_The_Group_By_Scan',
  [LEFT]: 'OV_Notify_Quited_The_Group',
  [ADDED_TOO]: INVITES,
  [OWN]: INVITES,
  [APPROVED]: INVITES,
};
/** What the user has done is a sentence of its own: in most languages the verb changes with the person. */
const OWN_TEXTS: Record<string, string> = {
  [INVITES]: 'OV_Notify_You_Invites',
  [MEMBER_TEXTS[CREATED]]: 'OV_Message_You_InitiatGroupChat',
  [MEMBER_TEXTS[REMOVED]]: 'OV_Notify_You_Moveout',
};

const t = (key: string, values?: (string | string[])[]) => i18n.t(`IM_MODULE.${key}`, values);

/** What is known of a notice's group. The server is asked once, and only when something is missing. */
interface Source {
  group(): Promise<Partial<GroupInfo>>;
  /** Stores what the group's members are called. */
  members(): Promise<void>;
}

/** The lines in a group's chat that tell what happened to the group: what each changes here, and what it says. */
export class GroupNotices {
  readonly #sources = new WeakMap<Content, Source>();

  constructor(
    private readonly session: Pick<Session, 'userId' | 'database' | 'social'>,
    private readonly store: Pick<ImsnsStore, 'renameGroup'>,
  ) {}

  /** Brings the group here to what the notice tells. The id of the group if it has to be fetched anew for the rest. */
  async apply(notice: AnyGroupNotice): Promise<string | undefined> {
    if (notice.msgType === 'notify-groupinfo') {
      if (!Number(notice.op)) return undefined;
      await this.#changeGroup(notice);
      return notice.groupId;
    }
    const { content } = notice;
    if (SHOWN_TYPES.includes(String(content.type))) await this.#changeMembers(content);
    // A new group is fetched with its first message.
    return String(content.op) === CREATED ? undefined : content.groupId;
  }

  /** What the notice says in the chat; empty for what is no news there. */
  async textOf(notice: AnyGroupNotice): Promise<string> {
    if (notice.msgType === 'notify-groupinfo') return (await this.buildGroupInfoNotifyText(notice)) ?? '';
    const text = await this.buildMemberNotifyText(notice);
    return this.#isNews(notice.content) ? text : '';
  }

  async buildMemberNotifyText({ content }: Pick<MemberNotice, 'content'>): Promise<string> {
    if (!SHOWN_TYPES.includes(String(content.type))) return '';
    const source = this.#sourceOf(content);
    const members = await this.#named(content, source);
    if (!members.length) return '';
    const operatorId = await this.#operatorOf(content, source);
    const isMine = this.#isMe(operatorId);
    const operator = (await this.#nameOf(operatorId, source)) ?? content.operatorName;
    const isAboutMe = !isMine && members.some(({ id }) => this.#isMe(id));
    const names = isAboutMe ? [t('OV_Notify_Big_You')] : members.map(({ name }) => name);

    const op = String(content.op) as MemberOp;
    if (op === SEARCHED) {
      const isSearch = String(content.type) === String(GROUP_TYPE.TEAM) && String(content.joinMode) === JOINED_BY_SEARCH;
      return isSearch ? t('OV_Message_Self_Join_Class_Search', [members.map(({ name }) => name)]) : '';
    }
    const key = op === CREATED && isAboutMe ? INVITES : MEMBER_TEXTS[op];
    if (!key) return '';
    const own = (isMine || op === OWN) && OWN_TEXTS[key];
    return own ? t(own, [names]) : t(key, [isNoNickName(operator), names]);
  }

  async buildGroupInfoNotifyText(notice: GroupNotice): Promise<string | undefined> {
    const { groupName, invite, operatorId, managerName } = notice;
    const op = Number(notice.op) as GroupOp;
    switch (op) {
      case GROUP_OP.CHANGED: {
        if (!groupName) return invite && t(invite === '0' ? 'OV_group_invite_off' : 'OV_group_invite_on');
        if (this.#isMe(operatorId)) return t('OV_Message_modifyGroupName_you', [groupName]);
        const [operator] = await this.session.database.queryUserName(operatorId);
        return t('OV_Message_modifyGroupName_other', [isNoNickName(operator?.nick_name || notice.operatorName), groupName]);
      }
      case GROUP_OP.DISMISSED:
        return t('OV_Message_Group_Disbanded');
      case GROUP_OP.NEW_MANAGER:
        return this.isAboutSelf(notice) ? t('OV_Message_New_Manager_You') : t('OV_Message_New_Manager', [isNoNickName(managerName)]);
      default:
        op satisfies never;
        return undefined;
    }
  }

  isAboutSelf(notice: AnyGroupNotice): boolean {
    return notice.msgType === 'notify-groupmember'
      ? notice.content.userList.some(({ nickId }) => this.#isMe(nickId))
      : Number(notice.op) === GROUP_OP.NEW_MANAGER && this.#isMe(notice.managerId);
  }

  /** Whether the user has left the group, here or on another device. */
  isOwnLeaving(notice: AnyGroupNotice): boolean {
    return notice.msgType === 'notify-groupmember' && String(notice.content.op) === LEFT && this.isAboutSelf(notice);
  }

  /** Whether the user has dismissed the group, here or on another device: its chat goes with it. */
  isOwnDismissal(message: ReceivedMessage): message is GroupNotice {
    return message.msgType === 'notify-groupinfo' && Number(message.op) === GROUP_OP.DISMISSED && this.#isMe(message.operatorId);
  }

  async #changeGroup(notice: GroupNotice): Promise<void> {
    const { database, social } = this.session;
    const { groupId: grpID, groupName, invite, managerId } = notice;
    const op = Number(notice.op) as GroupOp;
    switch (op) {
      case GROUP_OP.DISMISSED:
        await database.setGroupState({ grpID, state: GONE });
        await social.groupNotifySync.delGrpApplication(grpID);
        if (this.isOwnDismissal(notice)) await social.deletedChats.delete(grpID);
        break;
      case GROUP_OP.CHANGED:
        if (groupName) {
          await database.setGroupName({ grpID, groupName });
          await this.store.renameGroup(grpID, groupName);
        }
        if (invite) await database.setInvitationApproval({ groupId: grpID, invite });
        break;
      case GROUP_OP.NEW_MANAGER:
        await database.setGroupManager({ grpID, managerId });
        // Who wants to join waits for somebody else now.
        if (!this.#isMe(managerId)) await social.groupNotifySync.delGrpApplication(grpID);
        break;
      default:
        log.info('Unkown Group Control OP is ', op satisfies never);
    }
  }

  async #changeMembers(content: Content): Promise<void> {
    const { database } = this.session;
    const { groupId, userList } = content;
    const op = String(content.op);
    if ([CREATED, ADDED, SEARCHED, APPROVED].some((each) => each === op)) await database.setGroupState({ grpID: groupId, state: 0 });
    const isOut = (op === REMOVED || op === LEFT) && userList.some(({ nickId }) => this.#isMe(nickId));
    if (isOut) await database.setGroupState({ grpID: groupId, state: GONE });
    if (op === CREATED || op === DISMISSED) return;
    const { crossSite } = await this.#sourceOf(content).group();
    if (crossSite !== undefined) await database.setCrossSite(groupId, crossSite);
  }

  /** A new group is news for those whom somebody else took in. Whom its first line has named needs no second one. */
  #isNews({ groupId, op, operatorId, userList }: Content): boolean {
    const ids = userList.map(({ nickId }) => nickId);
    if (String(op) === CREATED && (this.#isMe(operatorId) || !ids.some((id) => this.#isMe(id)))) return false;
    return !this.session.social.groupActions.hasNamed(groupId, ids);
  }

  /** Those whom the notice is about, without the nameless that nobody knows. */
  async #named({ userList }: Content, source: Source): Promise<{ id: string; name: string }[]> {
    const named: { id: string; name: string }[] = [];
    for (const { nickId, nickName } of userList) {
      const name = (await this.#nameOf(nickId, source)) ?? (nickName || undefined);
      if (name !== undefined) named.push({ id: String(nickId), name: isNoNickName(name) });
    }
    return named;
  }

  async #operatorOf({ op, operatorId, userList }: Content, source: Source): Promise<string> {
    if (String(op) === ADDED_BY_MANAGER) return String((await source.group()).grpManagerUID ?? '');
    // Something like `{'inviter':123}`, which is no JSON.
    if (String(op) === APPROVED) return /inviter\W+(\d+)/.exec(userList[0]?.data ?? '')?.[1] ?? '';
    return String(operatorId);
  }

  /** Nothing for a user who is known neither here nor among the group's members. */
  async #nameOf(userId: string, source: Source): Promise<string | undefined> {
    if (this.#isMe(userId)) return t('OV_Notify_You');
    if (!userId) return undefined;
    const read = async () => {
      const [row] = await this.session.database.queryUserName(userId);
      return row && (row.remark_name || row.nick_name || '');
    };
    const name = await read();
    if (name) return name;
    await source.members();
    return read();
  }

  #sourceOf(content: Content): Source {
    const known = this.#sources.get(content);
    if (known) return known;
    const { members } = this.session.social;
    const { groupId } = content;
    let group: Promise<Partial<GroupInfo>> | undefined;
    let stored: Promise<void> | undefined;
    const source: Source = {
      group: () => (group ??= members.fetchGroupInfo(groupId)),
      members: () => (stored ??= source.group().then(({ rCY }) => members.storeNames(groupId, rCY))),
    };
    this.#sources.set(content, source);
    return source;
  }

  #isMe(userId: string | undefined): boolean {
    return Boolean(userId) && String(userId) === this.session.userId;
  }
}
