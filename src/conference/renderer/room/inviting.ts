import { scopedLogger } from '@/framework/renderer';
import { Constants, JsSdkBiReport, type ConfResponse } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { runtime } from '@/platform/runtime/renderer';
import { CONFERENCE_RELAYS } from '../../common/messages';
import { getUserId } from '../util';

const logger = scopedLogger('inviting', 'conference');

/** Lets these people into the meeting, and tells them so in their chats. With another code than 0 they stay outside. */
export function inviteUsers(conference: Conference, inviteMemberList: string[]): Promise<ConfResponse['code']> {
  return new Promise((resolve) => {
    const participants = inviteMemberList.map((userId) => ({ userId }));
    conference.inviteParticipants(participants, ({ code }) => {
      logger.info('invited', participants.length, 'people with code', code);
      if (code === 0) {
        runtime.send(CONFERENCE_RELAYS.INVITATION, { inviter: getUserId(), inviteMemberList });
        const { STAGE, CONF_INFO_KEYS } = Constants;
        JsSdkBiReport.getInstance().reportConferenceLog(STAGE.CONFERENCE_LOG_SEND_CONF_LINK, code, CONF_INFO_KEYS.JOINED_CONF_INFO);
      }
      resolve(code);
    });
  });
}
