import { eventBus } from '@/framework/common/events';
import { scopedLogger } from '@/framework/common/logger';
import { snsAccess } from '../sns/access';
import { SnsClient } from '../sns/client';
import { PushService } from '../sns/push/pushService';
import { SNSService } from '../sns/snsService';
import { Contact } from './contact';
import { ContactSync } from './contactSync';
import { DeletedChats } from './deletedChats';
import { FriendNotify } from './friendNotify';
import { FriendNotifySync } from './friendNotifySync';
import { FriendRequests } from './friendRequests';
import { FriendSettings } from './friendSettings';
import { ChangedGroups } from './groups/changedGroups';
import { GroupActions } from './groups/groupActions';
import { GroupService } from './groups/groupService';
import { GroupSettings } from './groups/groupSettings';
import { GroupSync } from './groups/groupSync';
import { MemberSync } from './groups/memberSync';
import { RequestActions } from './groups/requests/requestActions';
import { RequestSync } from './groups/requests/requestSync';
import { addSceneGroup } from './groups/sceneGroup';
import { snsGroupApi } from './groups/snsGroupApi';
import { HeadInfoCache } from './headInfo';
import { NewFriends } from './newFriends';
import type { SocialParts } from './parts';
import { PushHandlers } from './pushHandlers';
import { UserProfiles } from './userProfiles';
import { UserSearch } from './userSearch';

const log = scopedLogger('SNSService', 'imsns');

export type SocialNetwork = ReturnType<typeof createSocialNetwork>;

/** Contacts, groups and what keeps them in step with the social-network service. Once a window. */
export function createSocialNetwork(parts: SocialParts, access = snsAccess) {
  const sns = new SnsClient(parts, access);
  const snsService = new SNSService(sns, parts);
  const pushService = new PushService();
  const headInfo = new HeadInfoCache(parts);
  const members = new MemberSync(sns, parts, headInfo);
  const syncGroup = (groupId: string) => sns.inBackground(() => members.syncGroup(groupId));
  const changedGroups = new ChangedGroups(parts.database, { syncGroup }, (ids) => groups.membersChanged(ids));
  const groupService = new GroupService(parts, headInfo, members, changedGroups);
  const groups: GroupSync = new GroupSync(sns, parts, members, groupService);
  const deletedChats = new DeletedChats(parts);
  const contacts = new ContactSync(sns, parts, deletedChats, () => friendSettings.unnamed());
  const friendNotify = new FriendNotify(parts);
  const friendNotifySync = new FriendNotifySync(sns, parts, friendNotify);
  const friendSettings: FriendSettings = new FriendSettings(sns, parts, contacts, headInfo, deletedChats);
  const newFriends = new NewFriends(parts, contacts, friendNotify, friendSettings);
  const userProfiles = new UserProfiles(sns, parts, headInfo);
  const userSearch = new UserSearch(sns, access, parts);
  const contact = new Contact(sns, contacts, userSearch, groupService, headInfo);
  const groupNotifySync = new RequestSync(sns, parts, groupService, friendNotify);
  const requestActions = new RequestActions({ ...parts, sns, members, groupNotifySync });
  const groupActions = new GroupActions({ ...parts, sns, groupService, changedGroups, members, headInfo, groupNotifySync, deletedChats });
  const people = { sns, groups, groupNotifySync, requestActions, newFriends, friendNotifySync, userProfiles };
  const pushHandlers = new PushHandlers({ ...parts, ...people });

  /** They go on with what servers have left undone. */
  const unfinished = [changedGroups, pushHandlers, friendSettings, groupActions];

  eventBus.on('receivedPushNotify', (push) => pushHandlers.receive(push));
  eventBus.on('create-scene-group-sucessful', (group) => logged(addSceneGroup(parts, group)));

  return {
    sns,
    headInfo,
    groupService,
    members,
    groups,
    changedGroups,
    groupNotifySync,
    requestActions,
    contacts,
    deletedChats,
    friendNotify,
    friendNotifySync,
    friendSettings,
    friendRequests: new FriendRequests({ ...parts, sns, userSearch, newFriends, friendNotify }),
    newFriends,
    userProfiles,
    groupActions,
    groupSettings: new GroupSettings(sns, parts, groups),
    userSearch,
    contact,
    snsGroupApi: snsGroupApi(sns),

    /** Once the user's database is open: those whom it knows are friends and teammates before the server has answered. */
    async showStored(): Promise<void> {
      await logged(contacts.showStored());
      await logged(groups.handleUpdateTeamMemberId());
    },

    /**
     * Once the user's database is open, and again for `orvane-loginSns`: signs in to the social network and the push
     * channel and brings contacts and groups in step. Never fails.
     */
    async login(): Promise<void> {
      const { userId } = parts.root.userInfo;
      const { unanswered } = sns;
      const hasSession = await snsService.loginSns();
      const friends = logged(newFriends.showNames(() => contacts.initConstact(hasSession)));
      const notices = friends.then(() => logged(friendNotifySync.getFrdNotifyAsync()));
      const push = logged(pushService.handleLogin());
      for (const each of unfinished) void logged(each.resume());
      if (hasSession) {
        await Promise.all([
          friends,
          push,
          logged(snsService.getUserSNSInfo()),
          logged(groupNotifySync.getGrpNotifyList()),
          notices.then(() => groups.getUserGrpList()),
        ]);
      } else {
        await Promise.all([friends, push, logged(groups.showStored()), logged(groupNotifySync.show())]);
      }
      const isComplete = hasSession && sns.unanswered === unanswered;
      if (!isComplete && parts.root.userInfo.userId === userId) pushHandlers.fetchEverything();
    },

    /** The push channel goes on with a new access token. */
    setAccessToken: (accessToken: string) => pushService.setAccountInfo(parts.root.userInfo.userId ?? '', accessToken),

    /** Nobody has to wait for what it does. */
    logout(): void {
      for (const each of unfinished) each.end();
      pushService.handleLogout();
      void logged(snsService.logoutSNS());
    },
  };
}

async function logged(work: Promise<unknown>): Promise<void> {
  await work.catch((error: unknown) => log.error('Failed:', error));
}
