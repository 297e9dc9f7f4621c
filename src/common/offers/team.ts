import type { Component } from 'vue';
import { serviceKey } from '@/framework/common/service';
import type { Id } from '../socialNetwork';

/* What the team space offers the others. */

/** Fetches anew what the bar above a group's chat shows. */
export const BUBBLE_REFRESH = serviceKey<{ bubbleRefresh(params: { groupId?: string }): void }>('bubbleRefresh');

/** One of the services beside a group's chat, at one of the places where it is offered. */
export interface TeamServiceItem {
  /** Its kind, out of `TeamServiceType`. */
  appId: string;
  /** Under this the service knows it in the group. */
  id: string;
  name?: string;
  icon: string;
  displayAt: number;
  /** 1: for who manages the group only. */
  isAdmin: number;
  /** 0: for members of the group's own site only. */
  isGlobal: number;
  /** Its page, if it has one. */
  platformUri: { pc: { uri: string } };
  sites?: string;
  /** 1: it has a bubble although nothing is new. */
  visible: number;
  /** What is new. */
  todoInfo?: { todoId: string; needAck: number; contentKey: string };
}

/** The group whose services are shown. */
export interface ServedGroup {
  groupId: string;
  siteId: number | null;
  /** 1: it has members of other sites than its own. */
  crossSite: number | null;
  /** The user manages it. */
  isadmin: boolean;
  /** Neither a team nor a class. */
  isChatGroup: boolean;
}

/** What messaging shows of a group's services. `open`: the person wants to see one. */
interface GroupServiceList {
  /** Above the chat's box: what is new. */
  ServiceBubbleBar: Component<{ group: ServedGroup }>;
  /** Among the group's settings. */
  TeamService: Component<{ group: ServedGroup }>;
  /**
   * The page of one service. `close`: it is done. `title`: what it is called now, and its address; `home`: the address of its
   * first page. It is steered by `ServicePage`.
   */
  groupServicePage: Component<{ group: ServedGroup; item: TeamServiceItem }>;
  /** For the panel beside the box. `isRefused`: somebody of another site can't use it. */
  transTeamInfoList(group: ServedGroup): Promise<(TeamServiceItem & { isRefused: boolean })[]>;
  /** Gives a new chat group its services. False where that failed. */
  transSyncTeam(group: { groupId: string; siteId?: number }): Promise<boolean>;
}
/** What the shown page of a service can be asked for. */
export interface ServicePage {
  /** Comes before the page is taken away. False: something would be lost, and the person knows. */
  leave(): Promise<boolean>;
  stepBack(): void;
  goTo(address: string): void;
}
export const GROUP_SERVICE_LIST = serviceKey<GroupServiceList>('groupServiceList');

/**
 * Chooses what kind of group to make. Shown while `isOpenGroupDialog`; `closeCreateGroup`: it is over. `openNormalGroup`: the
 * person wants a chat group, which messaging makes.
 */
export const CREATE_GROUP = serviceKey<Component<{ isOpenGroupDialog: boolean }>>('CreateGroup');

/** A team or class that the person has just made. */
export interface SceneGroup {
  type: 'team' | 'class';
  classId?: Id;
  groupId: Id;
  groupName?: string;
  createTime?: Id;
  setFlags?: string;
  qrExpireTime?: Id;
  imageURLDownload?: string;
  qrCode?: string;
  grpMbVersion?: Id;
  msgId?: string;
  lastMessage?: string;
  msgUnreadNum?: number;
  grpNameType?: number;
  msgTypeValue?: number;
  sendMsgStatus?: number;
  chatMembers?: { user_id: string; nick_name?: string; image_url?: string }[];
}

/** What is kept with the chat group of a team or class. */
export const sceneAttributes = (type: SceneGroup['type']) =>
  JSON.stringify({ 'menu.newApply': 0, 'menu.qrCode': 0, 'tag.type': type === 'team' ? 'group' : 'class' });

declare module '@/framework/common/events' {
  interface BusEvents {
    'create-scene-group-sucessful': [group: SceneGroup];
  }
}
