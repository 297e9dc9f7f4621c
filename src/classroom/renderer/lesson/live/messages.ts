import { ACCOUNT } from '@/framework/common/account';
import { injector } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { LiveMessages, LiveNotices } from '@/platform/media/renderer/liveCast';
import { Allowance } from '@/platform/runtime/common/allowance';
import type { PhoneCommands } from '../../../common/live';
import { tellError } from '../../components/tell';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';
import { fieldsOf } from './fieldsOf';
import type { LivecastRTCUtils } from './livecastRTCUtils';

const SENT = 1;

/**
 * What is heard of one person in a second. Rooms should let nobody say more than people write, but more would keep everybody's page
 * from all else.
 */
const MOST = { messages: 10, characters: 50_000 };
/** Characters of a name. */
const LONGEST_NAME = 100;

export type CustomCommand =
  /** To the tutor: 1 no microphone, 2 no camera, 3 neither. */
  | { command: 'missdevice'; devicetype: number; teacherId: string }
  /** From the tutor to this student: onto the stage all the same. */
  | { command: 'forceagree'; userId: string };

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
const named = (value: unknown): string => textOf(value).slice(0, LONGEST_NAME);

/** What people in a lesson write to each other, and tell each other by the same way. */
export function createMessages(live: LivecastRTCUtils) {
  const store = useClassroomStore();
  const own = () => injector.get(ACCOUNT)!.getAccountInfo().userInfo;
  const ownName = () => own().nickName ?? '';

  const profileOf = (userId: string) =>
    (userId === store.creatorId ? store.teacherInfo : store.msgStudentList.find(({ participantId }) => participantId === userId))
      ?.extensions;
  const nameOf = (userId: string, told: unknown) =>
    profileOf(userId)?._nickname_media_service_ || named(told) || i18n.t('KVT_Liveportal_No_NickName');

  /** By their ids. */
  const allowances = new Map<string, Allowance>();

  /** The id of who has sent it; nothing for a message from another class, and for one too many. */
  function senderOf(from: string, message: string): string | undefined {
    const [group, ...userId] = from.split('/');
    if (!store.groupId || group !== store.groupId) return undefined;
    const sender = userId.join('/');
    const allowance = allowances.get(sender) ?? new Allowance(MOST);
    allowances.set(sender, allowance);
    return allowance.take(message.length) ? sender : undefined;
  }

  function rename({ userName, uid }: { userName: string; uid: string }): void {
    if (!userName || uid === store.creatorId) return;
    store.updateMsgStudentSingle({ userId: uid, nickName: userName });
    store.setRaisehandContainerSingle({ uid, userName });
    const tile = store.livePortOn.get(uid);
    if (tile) tile.studentNickName = userName;
    for (const message of store.msgContainer) if (message.userId === uid) message.userName = userName;
  }

  /** In the tutor's place everybody reads what the person is. */
  const writerOf = (userId: string, userName: string) => ({
    userId,
    userName: userId === store.creatorId ? i18n.t('KVT_Liveportal_Teacher') : userName,
    isTeacher: userId === store.creatorId,
  });

  function takeCommands(extras: Record<string, unknown>, sender: string, messageId: string): void {
    if (extras.sendgift) {
      const { userName } = fieldsOf(extras.sendgift);
      store.updateMsgContainer({ messageId, command: 'sendgift', userName: nameOf(sender, userName) });
    }
    if (extras.praisestudent && sender === store.creatorId) {
      const { userName, uid } = fieldsOf(extras.praisestudent);
      store.updateMsgContainer({ messageId, command: 'praisestudent', userName: nameOf(textOf(uid), userName) });
    }
    if (extras.modifyName) {
      const { userName, uid } = fieldsOf(extras.modifyName);
      // Nobody names others.
      if (uid === sender) rename({ userName: named(userName), uid: sender });
    }
  }

  function takeText({ msgId, sender: from, body }: LiveMessages['onImTextMessage']): void {
    const sender = senderOf(from, body);
    if (sender === undefined || sender === own().userId) return;
    const { content, extras, fromNickName } = fieldsOf(body);
    if (!content) return takeCommands(Object(extras), sender, msgId);
    if (typeof content !== 'string') return;
    if (store.liveTabModle !== 'discuss') store.updateUnreadMsgCount('add');
    store.updateMsgContainer({
      ...writerOf(sender, nameOf(sender, fromNickName)),
      messageId: msgId,
      msgContent: content,
      portraitIcon: profileOf(sender)?._imageUrl_media_service_,
    });
  }

  function takeCustom({ sender: from, content }: LiveMessages['onImCustomMessage']): void {
    const sender = senderOf(from, content);
    if (sender === undefined) return;
    const { command, devicetype, userId } = fieldsOf(content);
    if (command === 'missdevice') store.updateMissDeviceType({ type: 1, userid: sender, devicetype: Number(devicetype) });
    if (command === 'forceagree' && sender === store.creatorId && userId === own().userId) store.forceagreeStatus = true;
  }

  function takeData({ data, sendFrom }: LiveNotices['onAppDataNotify']): void {
    const { command, attr } = fieldsOf(data);
    const { type, action, notification } = Object(attr);
    // Only the room itself begins and ends a sign-in.
    if (!sendFrom && command === 'instruction' && type === 'callroll') store.callRoll = { action, notification };
  }

  const send = async (messageId: string, message: object) =>
    (await live.sendMsg(messageId, store.groupId ?? '', JSON.stringify(message))).result === SENT;

  /** Shown only once it is sent. False: it isn't. */
  async function sendCommands(commands: PhoneCommands): Promise<boolean> {
    const messageId = live.getMsgUUID();
    const extras = Object.fromEntries(
      Object.entries(commands).map(([command, details]) => [command, JSON.stringify({ ...details, command })]),
    );
    if (!(await send(messageId, { extras, fromNickName: ownName() }).catch(() => false))) return false;
    for (const command of ['sendgift', 'praisestudent'] as const) {
      const userName = commands[command]?.userName;
      if (userName !== undefined) store.updateMsgContainer({ messageId, command, userName: userName || i18n.t('KVT_Liveportal_No_NickName') });
    }
    return true;
  }

  return {
    takeText,
    takeCustom,
    takeData,

    /** Shown at once. What is sent again under its id reaches the others once. */
    async sendMsg(content: string, messageId = live.getMsgUUID()): Promise<void> {
      const { userId = '', portraitIcon } = own();
      store.deleteMsgContainer(messageId);
      store.updateMsgContainer({ ...writerOf(userId, ownName()), messageId, msgContent: content, portraitIcon, messageStatus: 'sending' });
      classroomReporter.reportSendMsg(store.roomId ?? '');
      const message = { content, extras: { roomId: store.roomId }, fromNickName: ownName() };
      if (!(await send(messageId, message).catch(() => false))) {
        store.updateMessageTimer(messageId);
        return;
      }
      store.updateMessageStatus({ messageId, messageStatus: 'success' });
      store.updateImMessageSuccessList(messageId);
      classroomReporter.reportIMSendFailed(messageId, 0);
    },

    /** A gift or praise. */
    async sendMsgForPhone(commands: PhoneCommands): Promise<void> {
      if (!(await sendCommands(commands))) tellError('KVT_Liveportal_SysError');
    },

    sendCustomMsg: (command: CustomCommand) => live.sendCustomMsg(store.groupId ?? '', command),

    /** Whether students may write. Answers whether the room has taken it. */
    async muteMessages(isMuted: boolean): Promise<boolean> {
      const mutemessage = isMuted ? 'mutemessage' : 'unmutemessage';
      const { code } = await live.businessStatesChanged({ mutemessage });
      if (code === 0) classroomReporter.reportTeacherMuted(mutemessage, store.roomId ?? '');
      return code === 0;
    },

    /** The person has a new name, and tells the class. */
    async renamed(): Promise<void> {
      const name = { userName: ownName(), uid: own().userId ?? '' };
      rename(name);
      await sendCommands({ modifyName: name });
    },
  };
}
