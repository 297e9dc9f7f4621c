import type { LiveNotices } from '@/platform/media/renderer/liveCast';
import type { ToolletMessage, ToolletMeta } from '../../../common/toollets';
import { classroomEventBus } from '../../server/eventBus';
import { useClassroomStore } from '../../server/store';
import { fieldsOf } from './fieldsOf';
import type { LivecastRTCUtils } from './livecastRTCUtils';
import type { Members } from './members';

declare module '../../server/eventBus' {
  interface ClassroomEvents {
    'Toollet.onTeacherMessage': [message: ToolletMessage];
    /** `late`: seconds since the tutor has sent it. */
    'Toollet.onStudentMessage': [message: ToolletMessage, late: number];
  }
}

/** A message that has reached nobody. */
const NOT_SENT = 1;

/** Carries messages between the tutor's tools and the students. */
export function createToollets(live: LivecastRTCUtils, members: Members) {
  const store = useClassroomStore();
  /** By question: who may still answer it. The tools count answers, and don't know whose they are. */
  const unanswered = new Map<string, Set<string>>();
  const questionOf = ({ toolId, messageId }: ToolletMeta) => `${toolId}/${messageId}`;

  async function receiversOf({ to }: ToolletMeta): Promise<{ participantId: string }[]> {
    if (to === 'teacher') return store.teacherInfo ? [store.teacherInfo] : [];
    if (to === 'students') {
      await members.load();
      return [...store.msgStudentList, ...members.awaited()];
    }
    return (to ?? []).map((receiver) => ({ participantId: String(Object(receiver).participantId) }));
  }

  return {
    /** Only the tutor's window has tools, and only the tutor asks students anything. */
    takeMessage({ data, sendFrom, late = 0 }: LiveNotices['onAppDataNotify'], isTeacher: boolean): void {
      const message = fieldsOf(data);
      const { channel, meta } = message;
      const sender = sendFrom?.participantId;
      if (typeof channel !== 'string' || !channel.startsWith('Toollet') || !meta || !sender) return;
      if (!isTeacher) {
        if (sender === store.creatorId) classroomEventBus.emit('Toollet.onStudentMessage', message as never, late);
      } else if (unanswered.get(questionOf(meta as ToolletMeta))?.delete(sender)) {
        classroomEventBus.emit('Toollet.onTeacherMessage', message as never);
      }
    },

    /** `code` 0: it has gone out. Under the same id it arrives once, however often it is sent. */
    async sendToolletMessage(
      { channel, meta, data }: ToolletMessage,
      msgId = live.getMsgUUID(),
    ): Promise<{ code: number; studentsTotal: number }> {
      const receivers = await receiversOf(meta);
      if (!receivers.length) return { code: NOT_SENT, studentsTotal: 0 };
      const isClosing = channel === 'Toollet.forceClose' || meta.action === 'close';
      if (!isClosing) unanswered.set(questionOf(meta), new Set(receivers.map(({ participantId }) => participantId)));
      const { code } = await live.sendAppDataReq({
        msgId,
        targetParticipants: receivers.map(({ participantId }) => ({ participantId })),
        data: JSON.stringify({ channel, meta, data }),
      });
      return { code, studentsTotal: receivers.length };
    },
  };
}
