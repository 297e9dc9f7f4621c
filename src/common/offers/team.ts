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

declare module '@/framework/common/events' {
  interface BusEvents {
    'create-scene-group-sucessful': [group: SceneGroup];
  }
}
