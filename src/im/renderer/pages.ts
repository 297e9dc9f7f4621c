import { isMinor } from '@/framework/common/account';
import type { Registry } from '@/renderer/registry';
import type { RootStore } from '@/renderer/store/root';
import { chatRoute } from './routes';
import type { ImsnsStore } from './store';

/** What shows in the drawer beside a group's chat. */
const drawerPages = [
  { path: 'groupManage', name: 'groupManage', component: () => import('./people/groups/drawer/GroupMangage.vue') },
  { path: 'groupMember', name: 'groupMember', component: () => import('./people/groups/drawer/GroupMember.vue') },
  { path: 'groupManageEdit', name: 'groupManageEdit', component: () => import('./people/groups/drawer/GroupManageEdit.vue') },
  { path: 'groupMemberDelete', name: 'groupMemberDelete', component: () => import('./people/groups/drawer/GroupMemberDelete.vue') },
  { path: 'networkBroken', name: 'networkBroken', component: () => import('./chat/NetworkBroken.vue') },
  // The drawer itself shows the service.
  { path: 'groupServicepage', name: 'groupServicepage', components: {} },
  { path: 'transferGroupManage', name: 'transferGroupManage', component: () => import('./people/groups/drawer/TransferGroupManage.vue') },
];

/** The pages of chats and contacts, each with its tab. */
export function registerPages({ registerTab, router }: Registry, store: ImsnsStore, root: RootStore): void {
  const empty = () => import('./conversations/NoMessage.vue');
  router.addRoute({
    path: '/im',
    name: 'messagelist-app',
    component: () => import('./conversations/MessagePage.vue'),
    redirect: () => {
      const last = store.selectConversationItem;
      return last && store.conversationOf(last.userId) ? chatRoute(last) : { name: 'imNoMessage' };
    },
    children: [
      { path: 'messagelist/ChatView/imsNoMessage', name: 'imsNoMessage', component: empty },
      {
        path: 'messagelist/ChatView/imMemberApplication',
        name: 'imMemberApplication',
        component: () => import('./people/groups/requests/MemberApplication.vue'),
      },
      { path: 'messagelist/ChatView/:chatType/:id', name: 'imChatView', component: () => import('./chat/ChatView.vue'), children: drawerPages },
      { path: '/imNoMessage', name: 'imNoMessage', component: empty },
    ],
  });
  registerTab('OV_Message', '/im', 'message', { weight: 80, badge: () => root.totalUnReadNumber, isForAdults: true });
  router.addRoute({
    path: '/contact',
    component: () => import('./people/ContactPage.vue'),
    children: [
      {
        path: '',
        name: 'contact',
        components: {},
        beforeEnter: () => {
          const page = store.contactSelected;
          return isMinor(root.userInfo.ageGroupFlag) && page !== '/newInvite' ? '/myTeam' : page;
        },
      },
      { path: '/newInvite', name: 'newInvite', component: () => import('./people/NewInvite.vue') },
      { path: '/myTeam', name: 'MyTeam', component: () => import('./people/groups/MyTeam.vue') },
      { path: '/myContact', name: 'MyContact', component: () => import('./people/MyContact.vue') },
    ],
  });
  router.addRoute({ path: '/meetting', name: 'meeting', component: () => import('./people/CreatMeetting.vue') });
  registerTab('OV_Contact', '/contact', 'contact', { weight: 70, badge: () => store.unreadFrdInviteNumber });
}
