import { defineAsyncComponent } from 'vue';
import { CONF_JOIN_CONFIRM, CONF_SCHEDULE } from '@/common/offers/conference';
import { LIVE_ACTIVITY } from '@/common/liveActivity';
import { STORE_SERVICE } from '@/framework/common/stores';
import { client, scopedLogger } from '@/framework/renderer';
import type { ConferenceInfo, Flag } from '@/platform/media/renderer/conference';
import { runtime } from '@/platform/runtime/renderer';
import type { Registry } from '@/renderer/registry';
import { ConferenceConstants } from '../common/constants';
import { CONFERENCE_MAIN_EVENTS, CONFERENCE_RELAYS } from '../common/messages';
import type { ConfConfig } from './confConfig';
import type { ConferenceData } from './conferenceData';
import { getContacts } from './invitation/contacts';
import { getConfAccessToken, getConfUserInfo, getUserId } from './util';

declare module '@/framework/common/events' {
  interface BusEvents {
    /** The person wants to enter this meeting, with microphone and camera on or off. */
    'meeting-join': [localMicStatus: Flag, localCameraStatus: Flag, confDetail: ConferenceInfo, confConfig: ConfConfig];
  }
}

const logger = scopedLogger('index', 'conference');

/** Meetings as the main window has them: their tab, the way into their window, and what that one wants of messaging. */
export function startMeetings({ eventBus, injector, registerTab, router }: Registry): void {
  const home = ConferenceConstants.ROUTE_CONF_ROOT;
  // Whoever looks something up elsewhere finds the half-filled form again.
  router.addRoute({ path: home, name: 'conference', component: () => import('./meetings/ConfManage.vue'), meta: { keepAlive: true } });
  registerTab('OV_Meeting', home, 'meetting', { weight: 60, isForAdults: true });
  injector.register(CONF_JOIN_CONFIRM, defineAsyncComponent(() => import('./meetings/ConfJoinConfirm.vue')));
  injector.register(CONF_SCHEDULE, defineAsyncComponent(() => import('./meetings/ConfSchedule.vue')));

  eventBus.on('meeting-join', (localMicStatus, localCameraStatus, confDetail, confConfig) => {
    if (!getUserId() || !getConfAccessToken()) {
      logger.error('userId is empty or login failed');
      return;
    }
    const data: ConferenceData = { localMicStatus, localCameraStatus, confDetail, userInfo: getConfUserInfo(), confConfig };
    runtime.send(CONFERENCE_MAIN_EVENTS.OPEN, JSON.stringify(data));
  });

  // The person has entered a meeting, or is out again.
  client.getService(STORE_SERVICE.state).onMainStoreUpdated((keyPath) => {
    if (keyPath === LIVE_ACTIVITY) eventBus.emit('meeting-schedule-changed');
  });

  runtime.on(CONFERENCE_RELAYS.CONTACTS_WANTED, async () => {
    runtime.send(CONFERENCE_RELAYS.CONTACTS, await getContacts());
  });
  runtime.on(CONFERENCE_RELAYS.INVITATION, (invitation) => void eventBus.emit('meeting-invite', invitation));
}
