import { computed } from 'vue';
import { i18n } from '@/langs';
import type { UserMediaInfo } from '@/platform/media/renderer/conference';
import { ask } from '@/ui/ask';
import { useRoom } from './room';

/** What can be done with somebody in the list: everything by the host, a new name by everybody for themselves. */
export function useRowMenu(getUser: () => UserMediaInfo, rename: () => void, remove: () => void) {
  const { contacts, hasVideo, hosting, people, stage } = useRoom();

  async function transfer(user: UserMediaInfo): Promise<void> {
    const isSure = await ask({
      title: i18n.t('CONFERENCE_MODULE.CONF_MESSAGE'),
      text: i18n.t('CONFERENCE_MODULE.CONF_SET_CHAIRMAN_TITLE', [contacts.nameOf(user)]),
      yes: i18n.t('CONFERENCE_MODULE.CONF_MEDIASDK_DIALOG_OK'),
      no: i18n.t('CONFERENCE_MODULE.CONF_CANCEL'),
    });
    if (isSure) hosting.transferChairmanTo(user);
  }

  return computed(() => {
    const user = getUser();
    const { role, mediaUid } = people.localUserMediaInfo ?? {};
    const items: { key: string; run: () => unknown }[] = [];
    if (role && !user.role)
      items.push(
        user.shareState
          ? { key: 'CONFERENCE_MODULE.CONF_SHARE_SCREEN_END', run: () => hosting.inviteParticipantShare(user, '1') }
          : { key: 'CONFERENCE_MODULE.CONF_SHARE_DESKTOP_CHAIRMAN_INVITE_YOU', run: () => hosting.inviteParticipantShare(user, '0') },
        { key: 'CONFERENCE_MODULE.CONF_SET_CHAIRMAN', run: () => transfer(user) },
        { key: 'CONFERENCE_MODULE.CONF_HANG_UP', run: remove },
      );
    if (role && hasVideo.value)
      items.push(
        stage.broadcast === user.userCombinedId
          ? { key: 'CONFERENCE_MODULE.CONF_STOP_BROADCAST', run: () => hosting.participantBroadcast(user, '0') }
          : { key: 'CONFERENCE_MODULE.CONF_IS_BROADCAST', run: () => hosting.participantBroadcast(user, '1') },
      );
    if (user.mediaUid === mediaUid) items.push({ key: 'CONFERENCE_MODULE.CONF_CHANGE_NICK_NAME', run: rename });
    return items;
  });
}
