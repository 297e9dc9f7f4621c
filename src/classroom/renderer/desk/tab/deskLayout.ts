import type { DeskLayoutCard } from '@/renderer/deskData';
import type { CourseRecord } from '../../../common/messages';

/** An entry of the application centre. */
export interface DeskApp {
  /** Where it leads; "ui:/" begins the places inside the client. */
  detailId: string;
  icon: string;
  name: string;
}

/** One of today's lessons, which is also the record that opens it. */
export interface DeskScheduleItem extends CourseRecord {
  text: string;
  startTime: string | number;
  endTime: string | number;
  /** Style of the line with the time. */
  class?: string;
  /** A word on the lesson's state, and its colour. */
  tips?: string;
  tipsBackground?: string;
  /** Course or class. */
  belongTo: string;
  /** Minutes before its start from which the lesson can be entered; without them at any time. */
  earlyEnterMaxTime?: number;
}

export interface DeskLayout {
  apps: DeskApp[];
  lessons: DeskScheduleItem[];
  isHaveClasssApply: boolean;
  isShowMeetingCard: boolean;
}

/** What the cards say. Lists that they don't bring stay as they were; lessons and meetings each need a card to be shown. */
export function readLayout(cards: readonly DeskLayoutCard[], before: DeskLayout): DeskLayout {
  const layout = { ...before, isHaveClasssApply: false, isShowMeetingCard: false };
  for (const { layoutName, layoutId, dataList } of cards) {
    const content = dataList?.[0];
    if (!content) continue;
    if (layoutName === 'appcentercard') layout.apps = (content.list ?? []) as DeskApp[];
    if (layoutName === 'remindercard') {
      layout.lessons = (content.list ?? []) as DeskScheduleItem[];
      layout.isHaveClasssApply ||= String(layoutId) === '39';
    }
    if (layoutName === 'flexviewcard') layout.isShowMeetingCard ||= String(layoutId) === '5';
  }
  return layout;
}

const PLACES: Record<string, string> = { '/classroom/home': '/desk/classroom', '/conference': '/conference' };

/** The page that an entry opens; nothing for places that this client doesn't have. */
export function pageOf({ detailId }: DeskApp): string | undefined {
  if (detailId.startsWith('https://')) return undefined;
  return PLACES[detailId.slice(detailId.indexOf('ui:/') + 'ui:/'.length)];
}
