/*
 * Listens to what the media client reports of the host's decisions and brings the room in line
 * with them. New facts go to the store, the stage or the list of people, and a toast tells the
 * person where it concerns them. Nothing is heard until follow has been called.
 */
import { i18n } from '@/langs';
import { END_REASON } from '@/platform/media/renderer/conference';
import type { Conference } from '@/platform/media/renderer/conference/types';
import { useConferenceStore } from '../store';
import type { Contacts } from './contacts';
import type { People } from './people';
import type { Stage } from './stage';

interface Surroundings {
  conference: Conference;
  people: People;
  contacts: Contacts;
  stage: Stage;
  exit(reason: number): void;
  toast(text: string): void;
}

/** What the host has changed in the meeting, as everybody learns it. */
export function createAnnouncements({ conference, people, contacts, stage, exit, toast }: Surroundings) {
  const store = useConferenceStore();

  /** Whom everybody is to see large, or is no longer. */
  function showBroadcast(userCombinedId: string, isOn: boolean): void {
    // Has to be read before the next line overwrites it; it tells later whether this person loses
    // the large place to somebody else.
    const wasOwn = stage.broadcast === people.localUserMediaInfo?.userCombinedId;
    stage.broadcast = isOn ? userCombinedId : '';
    const user = people.originUserList.find((each) => each.userCombinedId === userCombinedId);
    // Somebody who isn't in the list has no name to tell, but the stage has changed all the same.
    if (!user) return;
    const isOwn = user === people.localUserMediaInfo;
    const name = contacts.nameOf(user);
    // The order matters: once both endings are dealt with, wasOwn can only mean that another
    // person has taken over.
    if (!isOn && isOwn) toast(i18n.t('CONFERENCE_MODULE.CONF_BEEN_CANCEL_BROADCAST'));
    else if (!isOn) toast(i18n.t('CONFERENCE_MODULE.CONF_OTHER_BEEN_CANCEL_BROADCAST', [name]));
    else if (isOwn) toast(i18n.t('CONFERENCE_MODULE.CONF_BEEN_BROADCAST'));
    else if (wasOwn) toast(i18n.t('CONFERENCE_MODULE.CONF_CANCEL_AND_OTHER_BEEN_BROADCAST', [name]));
    else toast(i18n.t('CONFERENCE_MODULE.CONF_OTHER_BEEN_BROADCAST', [name]));
  }

  return {
    follow(): void {
      conference.onLockConference((lock) => {
        store.setInConferenceInfo({ lock });
        toast(i18n.t(lock ? 'CONFERENCE_MODULE.CONF_HAS_LOCKED_TIP' : 'CONFERENCE_MODULE.CONF_HAS_UNLOCKED_TIP'));
      });
      conference.onAllShareEnable((allShare) => {
        store.setInConferenceInfo({ allShare });
        toast(i18n.t(allShare ? 'CONFERENCE_MODULE.CONF_ALL_SHARE_ENABLED' : 'CONFERENCE_MODULE.CONF_ALL_SHARE_CLOSED'));
      });
      conference.onExtendConf((notice) => {
        store.setConferenceInfo(notice.conference);
        toast(i18n.t('CONFERENCE_MODULE.CONF_EXTENDED_TIME'));
      });
      conference.onLockScreen(({ lock, userCombinedId }) => showBroadcast(userCombinedId, lock === 1));

      conference.onTransferChairman((host) => {
        // The former host is looked up before changeHost brings in the new one, or the toast would
        // lack the right name.
        const { chairmanId: userId = '', chairmanDeviceId: deviceId = '' } = store.inConferenceInfo ?? {};
        const former = people.find({ userId, deviceId });
        people.changeHost(host);
        // Read after the change, so only the new host is told. If the former one has left the
        // list, the name stays empty.
        if (people.localUserMediaInfo?.role) toast(i18n.t('CONFERENCE_MODULE.CONF_SET_CHAIRMAN_TO_ME', [former ? contacts.nameOf(former) : '']));
      });
      conference.onUserKickOut((users) => {
        const own = people.localUserMediaInfo?.mediaUid;
        // One notice may name several people. Finding this device among them ends the meeting
        // here; otherwise only the list is renewed.
        if (users.some(({ mediaUid }) => mediaUid === own)) exit(END_REASON.KICKED_OUT);
        else people.refresh();
      });
    },
  };
}
