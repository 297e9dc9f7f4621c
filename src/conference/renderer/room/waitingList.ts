import { reactive, shallowRef } from 'vue';
import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import type { WaitingUser } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { ConferenceErrorCodes } from '../responses';
import { normalizeNickname } from '../util';
import { failureText } from './joining';

const logger = scopedLogger('waitingList', 'conference');

/** Guests whom the host has to let in; nobody for all others. */
export function createWaitingList(conference: Conference, toast: (text: string) => void) {
  const originWaitingRoomUsers = shallowRef<readonly WaitingUser[]>([]);

  function refresh(): void {
    const users = conference.getWaitingRoomUsers();
    originWaitingRoomUsers.value = users.map((user) => ({ ...user, nickname: normalizeNickname(user) }));
  }

  return reactive({
    originWaitingRoomUsers,
    refresh,

    /** Who is refused can't come back. */
    decide(users: readonly WaitingUser[], isAdmitted: boolean): void {
      conference.agreeWaitingUsers([...users], isAdmitted ? '1' : '0', ({ code }) => {
        if (!code) return refresh();
        logger.error('the guests still wait:', code);
        toast(code === ConferenceErrorCodes.JOIN_ERR_CONF_LOCKED ? failureText(code) : i18n.t('CONFERENCE_MODULE.CONF_OPERATION_FAILURE'));
      });
    },

    /** Registers what changes the list. */
    follow(): void {
      conference.onUserJoinWaitingRoom(refresh);
      conference.onUserLeaveWaitingRoom(refresh);
      conference.onWaitingRoomUserUpdate(refresh);
    },
  });
}
