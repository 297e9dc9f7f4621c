import type { SnsGroupApi } from '@/common/offers/im';
import { i18n } from '@/langs';
import type { SnsClient } from '../../sns/client';

/** The groups of the social network, for other features. */
export const snsGroupApi = (sns: SnsClient): SnsGroupApi => ({
  async requestGroupInfo(grpID) {
    return (await sns.ask('IGroup/getGroupInfo', { grpID }))?.groupInfo;
  },
  requestInviteToJoinGrp: (grpID, userList) =>
    sns.post('IGroup/inviteToJoinGrp', { grpID, userList, languageCode: i18n.locale }),
});
