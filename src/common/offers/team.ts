import { serviceKey } from '@/framework/common/service';

/* What the team space offers the others. */

/** Fetches anew what the bar above a group's chat shows. */
export const BUBBLE_REFRESH = serviceKey<{ bubbleRefresh(params: { groupId?: string }): void }>('bubbleRefresh');

type Id = string | number;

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
