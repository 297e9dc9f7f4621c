import type { MeetingInvitation } from '@/common/offers/conference';
import { CONTACT, GB_REGIST, GROUP_SERVICE, IM_SERVICE, SNS_GROUP_API } from '@/common/offers/im';
import { ACCOUNT, ACCOUNT_SERVICE, isMinor } from '@/framework/common/account';
import { client } from '@/framework/renderer';
import { connectIm } from '@/platform/im/renderer';
import { channel } from '@/platform/runtime/common/channel';
import { runtime } from '@/platform/runtime/renderer';
import { LOGOUT_SERVICE } from '@/renderer/login/logoutService';
import { refreshAT } from '@/renderer/login/services';
import { notifyIm } from '@/renderer/notifier';
import type { Registry } from '@/renderer/registry';
import { useRootStore } from '@/renderer/store/root';
import { useNextPage } from '@/ui/pageTurns';
import { tell } from '@/ui/tell';
import { MESSAGE_DATABASE } from '../common/database';
import { MESSAGING_FILES } from '../common/files';
import { TRANSFERS } from '../common/transfers';
import { messageDatabase, quietly } from './database';
import { askForRetry, tellSignedInElsewhere } from './dialogs';
import { servePictures } from './imageViewer/openPictures';
import { mesBox } from './mesBox';
import { Messaging } from './messaging';
import { registerPages } from './pages';
import { createSocialNetwork } from './people';
import { useImsnsStore } from './store';

/** The controller may hand over a card for a group. Nothing sends one yet. */
const SEND_GROUP_MESSAGE = channel<[content: object, groupId: string]>('send-group-message');

/** Messaging as the main window has it: its pages, what it offers, and what it does on the window's events. */
export function startMessaging(registry: Registry): void {
  const { eventBus, i18n, injector, router, store: pinia } = registry;
  const root = useRootStore(pinia);
  const store = useImsnsStore(pinia);
  const logout = () => injector.get(LOGOUT_SERVICE)!.logout('/login');
  connectIm(runtime);
  const database = client.getService(MESSAGE_DATABASE);
  const transfers = client.getService(TRANSFERS);
  transfers.onProgress(store.noteProgress);
  servePictures(store);
  const social = createSocialNetwork({
    store,
    root,
    database: messageDatabase(database, () => root.userInfo.userId),
    router,
    mesBox,
  });
  const nextPage = useNextPage(router);
  const messaging = new Messaging({
    root,
    store,
    social,
    database,
    files: client.getService(MESSAGING_FILES),
    transfers,
    accessToken: () => injector.get(ACCOUNT)!.getAT().accessToken,
    refreshToken: () => refreshAT('IMSNS'),
    openFirstPage() {
      // The menu has come before the database: the person may be at another page by now, or on the way there.
      if ((nextPage() ?? router.currentRoute.value).name !== 'loading') return;
      // Minors have no messages.
      const pages = isMinor(root.userInfo.ageGroupFlag) ? ['/desk', '/contact'] : ['/im'];
      void router.push(pages.find((path) => router.resolve(path).matched.length > 0)!);
    },
    tell,
    askForRetry,
    leave: () => void logout(),
    notify: notifyIm,
    // Also behind other programs, and on another of the person's desktops.
    isShown: () => !document.hidden,
    isInFront: () => document.hasFocus(),
    async signedInElsewhere(deviceKind) {
      await logout();
      tellSignedInElsewhere(deviceKind);
    },
    networkBroken: () => eventBus.emit('network-broken'),
  });

  registerPages(registry, store, root);
  injector.register(IM_SERVICE, messaging);
  injector.register(GB_REGIST, messaging.gbRegist);
  injector.register(CONTACT, social.contact);
  injector.register(GROUP_SERVICE, social.groupService);
  injector.register(SNS_GROUP_API, social.snsGroupApi);

  eventBus.on('orvane-login', () => void messaging.signIn());
  eventBus.on('orvane-loginSns', () => void social.login());
  eventBus.on('orvane-logout', () => messaging.signOut());
  // The system has its network again: no reason to wait out the pause between two tries.
  addEventListener('online', () => {
    if (store.isOffline) void quietly(messaging.reconnect());
  });
  client.getService(ACCOUNT_SERVICE).onATUpdated(({ accessToken }) => void messaging.setAccessToken(accessToken));

  eventBus.on('meeting-invite', async ({ inviter, inviteMemberList }: MeetingInvitation) => {
    const { name } = await social.headInfo.getHeadInfo(inviter, 1);
    for (const id of inviteMemberList) {
      await store.sendText({ chatType: 'chat', id }, i18n.t('IM_MODULE.OV_Metting_inviteInfo', [name]));
    }
  });
  runtime.on(SEND_GROUP_MESSAGE, (content, id) => void store.sendCustom({ chatType: 'groupchat', id }, content));
}
