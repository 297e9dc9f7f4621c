import { CourseType } from '@/classroom/common/classroomEnums';
import { LESSON_STATUS } from '@/classroom/common/records';
import chalkboard from '@phosphor-icons/core/assets/duotone/chalkboard-teacher-duotone.svg?raw';
import camera from '@phosphor-icons/core/assets/duotone/video-camera-duotone.svg?raw';
import type { ServiceAddresses } from '../addresses';
import type { Method } from '../clientApi/call';
import { RESULT } from '../clientApi/codes';
import { hasRefusedWords } from '../clientApi/nickname';
import { pageLanguage, type PageLanguage } from '../pages/page';
import { Refusal } from '../refusal';
import { describeCourse, describeLesson } from './describe';
import { templateLayout } from '../team/templates';
import { EARLY_ENTRY } from './operations';
import type { School } from './school';

const ACCENT = '#1f6feb';
const RUNNING = { class: 'schedule-running', tipsBackground: '#1a8f54' };

const TEXTS: Record<PageLanguage, { classroom: string; meetings: string; running: string }> = {
  en: { classroom: 'Online classroom', meetings: 'Meetings', running: 'In progress' },
  zh: { classroom: '在线课堂', meetings: '会议', running: '进行中' },
  ar: { classroom: 'الفصل الدراسي', meetings: 'الاجتماعات', running: 'جارٍ الآن' },
};

const coloured = (icon: string) => icon.replaceAll('currentColor', ACCENT);

/** Pictures of the apps, by the names under which the classroom's server has them. */
export const APP_ICONS: Record<string, string> = { classroom: coloured(chalkboard), meetings: coloured(camera) };

/** Where a client goes for each app. */
const APPS = { classroom: 'ui://classroom/home', meetings: 'ui://conference' } as const;

function appsOf({ DES }: ServiceAddresses, language: PageLanguage) {
  return (['classroom', 'meetings'] as const).map((app) => ({
    detailId: APPS[app],
    icon: `${DES}/icons/${app}.svg`,
    name: TEXTS[language][app],
  }));
}

/** What is left of today, next first. Each holds all that is needed to go into the lesson. */
function lessonsOf(school: School, userId: string, language: PageLanguage) {
  const tomorrow = new Date().setHours(24, 0, 0, 0);
  const lessons = school.courses.of(userId).flatMap((course) => {
    const { type, displayId, role } = describeCourse(school, course, userId);
    return school.lessons.of(course.id).map((lesson) => ({
      ...describeLesson(school, course, lesson),
      text: lesson.name,
      belongTo: course.name,
      earlyEnterMaxTime: EARLY_ENTRY,
      role,
      type,
      courseType: type,
      displayId: type === CourseType.PUBLIC_COURSE ? displayId : '',
    }));
  });
  return lessons
    .filter(({ status, startTime }) => status < LESSON_STATUS.ENDED && Date.parse(startTime) < tomorrow)
    .sort((a, b) => a.startTime.localeCompare(b.startTime))
    .map((lesson) => {
      const isRunning = lesson.status === LESSON_STATUS.IN_PROGRESS;
      return { ...lesson, tips: isRunning ? TEXTS[language].running : '', ...(isRunning && RUNNING) };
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
      const { id } = call.account();
      const language = pageLanguage(call.sign().locale);
      const uri = call.text('uri');
      if (uri === 'teamtemplates') return { layoutData: [templateLayout(call.context.addresses, language)] };
      if (uri !== 'Fennick_tab_myDesk') return { layoutData: [] };
      const card = (layoutName: string, layoutId: number, list: object[]) => ({ layoutName, layoutId, dataList: [{ list }] });
      return {
        layoutData: [
          card('appcentercard', 1, appsOf(call.context.addresses, language)),
          card('remindercard', 39, lessonsOf(school, id, language)),
          card('flexviewcard', 5, []),
        ],
      };
    },
  };
}
