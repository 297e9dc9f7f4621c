import { CourseType } from '@/classroom/common/classroomEnums';
import { LESSON_STATUS } from '@/classroom/common/records';
import type { ServiceAddresses } from '@/common/serviceAddresses';
import { isMinor } from '@/framework/common/account';
import chalkboard from '@phosphor-icons/core/assets/duotone/chalkboard-teacher-duotone.svg?raw';
import camera from '@phosphor-icons/core/assets/duotone/video-camera-duotone.svg?raw';
import type { Method } from '../clientApi/call';
import { RESULT } from '../clientApi/codes';
import { hasRefusedWords } from '../clientApi/nickname';
import { pageLanguage } from '../langs';
import { Refusal } from '../refusal';
import { describeCourse, describeLesson } from './describe';
import { templateLayout } from '../team/templates';
import { EARLY_ENTRY } from './operations';
import { statusOf, type School } from './school';

/** On the card. */
const MOST_LESSONS = 100;
/** Milliseconds that a day can have: on one in the year the clocks go back. */
const LONGEST_DAY = 25 * 60 * 60_000;

const ACCENT = '#1f6feb';
const RUNNING = { class: 'schedule-running', tipsBackground: '#1a8f54' };

/** In every language that has texts of its own, by its file. The paths count from here, since the build's root is elsewhere. */
const TEXTS = {
  classroom: import.meta.glob<string>(['../../src/langs/*.json', '!**/{en_GB,zz_ZX}.json'], { import: 'OV_Online_Classroom', eager: true }),
  meetings: import.meta.glob<string>(['../../src/langs/*.json', '!**/{en_GB,zz_ZX}.json'], { import: 'OV_Meeting', eager: true }),
  running: import.meta.glob<string>(['../../src/classroom/langs/*.json', '!**/{en_GB,zz_ZX}.json'], { import: 'KVT_Ongoing', eager: true }),
};

function textIn(language: string, name: keyof typeof TEXTS): string {
  const own = Object.entries(TEXTS[name]);
  return (own.find(([path]) => path.endsWith(`/${language}.json`)) ?? own.find(([path]) => path.endsWith('/en_US.json'))!)[1];
}

const coloured = (icon: string) => icon.replaceAll('currentColor', ACCENT);

/** Pictures of the apps, by the names under which the classroom's server has them. */
export const APP_ICONS: Record<string, string> = { classroom: coloured(chalkboard), meetings: coloured(camera) };

/** Where a client goes for each app. */
const APPS = { classroom: 'ui://classroom/home', meetings: 'ui://conference' } as const;

function appsOf({ DES }: ServiceAddresses, language: string, hasMeetings: boolean) {
  const apps = hasMeetings ? (['classroom', 'meetings'] as const) : (['classroom'] as const);
  return apps.map((app) => ({
    detailId: APPS[app],
    icon: `${DES}/icons/${app}.svg`,
    name: textIn(language, app),
  }));
}

/**
 * What is left of today wherever the client is, which knows its own midnight, next first. Each holds all that is needed to go
 * into the lesson.
 */
function lessonsOf(school: School, userId: string, language: string) {
  return school.lessons.next(userId, Date.now() + LONGEST_DAY, MOST_LESSONS).map((lesson) => {
    const course = school.courses.get(lesson.courseId)!;
    const { type, displayId, role } = describeCourse(school, course, userId);
    const isRunning = statusOf(lesson) === LESSON_STATUS.IN_PROGRESS;
    return {
      ...describeLesson(school, course, lesson),
      text: lesson.name,
      belongTo: course.name,
      earlyEnterMaxTime: EARLY_ENTRY,
      role,
      type,
      courseType: type,
      displayId: type === CourseType.PUBLIC_COURSE ? displayId : '',
      tips: isRunning ? textIn(language, 'running') : '',
      ...(isRunning && RUNNING),
    };
  });
}

/** What the client API knows of the desk. */
export function deskMethods(school: School): Record<string, Method> {
  return {
    /** Whether a name may be used; the same as the classroom's server asks itself. */
    'client.textValidate'(call) {
      if (hasRefusedWords(call.text('text'))) throw new Refusal(RESULT.refusedWords, 'The text has refused words');
      return {};
    },

    'client.getTabDetail'(call) {
      const account = call.account();
      // Children have no meetings of their own.
      const hasMeetings = !isMinor(account.ageGroup);
      const language = String(call.sign().locale);
      const uri = call.text('uri');
      if (uri === 'teamtemplates') return { layoutData: [templateLayout(call.context.addresses, pageLanguage(language))] };
      if (uri !== 'Fennick_tab_myDesk') return { layoutData: [] };
      const card = (layoutName: string, layoutId: number, list: object[]) => ({ layoutName, layoutId, dataList: [{ list }] });
      return {
        layoutData: [
          card('appcentercard', 1, appsOf(call.context.addresses, language, hasMeetings)),
          card('remindercard', 39, lessonsOf(school, account.id, language)),
          ...(hasMeetings ? [card('flexviewcard', 5, [])] : []),
        ],
      };
    },
  };
}
