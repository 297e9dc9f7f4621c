import { runtime } from '@/platform/runtime/renderer';
import type { Registry } from '@/renderer/registry';
import { DESK_EVENTS } from '../../common/messages';
import { wantedStep, type TutorStep } from './home/wantedStep';

/** Where the person's courses and classes are. */
const HOME = '/desk/classroom';

/** The desk as the main window has it: its tab and pages, and what lessons ask of it. */
export function installDesk({ eventBus, registerTab, router, store }: Registry): void {
  registerTab('OV_Desk', '/desk', 'desk', { weight: 50 });
  router.addRoute({
    path: '/desk',
    name: 'desk-app',
    meta: { keepAlive: true },
    component: () => import('./DeskPage.vue'),
    redirect: '/desk/deskTab',
    children: [
      { path: 'deskTab', component: () => import('./tab/DeskTab.vue') },
      {
        path: 'classroom',
        component: () => import('./home/ClassroomHome.vue'),
        redirect: ({ query }) => ({ path: `${HOME}/${query.target === 'class' ? 'class' : 'course'}`, query }),
        children: [
          {
            path: 'course',
            component: () => import('./courses/CourseManagement.vue'),
            children: [
              { path: 'courseInfo/:id', component: () => import('./courses/CourseInfo.vue') },
              { path: ':id/statistics-data', name: 'StatisticsData', component: () => import('./statistics/StatisticsPage.vue') },
              { path: 'draftInfo', component: () => import('./drafts/DraftDetail.vue') },
            ],
          },
          { path: 'class', component: () => import('./classes/TeClass.vue') },
          { path: 'chapter/:id', meta: { hideNav: true }, component: () => import('./lessons/ChapterInfo.vue') },
          { path: 'draftSectionInfo', meta: { hideNav: true }, component: () => import('./drafts/DraftSectionInfo.vue') },
        ],
      },
    ],
  });

  // From a lesson's window, whatever this one shows.
  function lead(step: TutorStep): void {
    wantedStep.value = step;
    if (!router.currentRoute.value.path.startsWith(HOME)) void router.push(HOME);
  }
  runtime.on(DESK_EVENTS.START_VERIFICATION, () => lead('verification'));
  runtime.on(DESK_EVENTS.SUPPLEMENT_INFORMATION, () => lead('supplement'));
  runtime.on(DESK_EVENTS.SHOW_STATISTICS, async (request) => {
    (await import('./statistics')).$statisticsDialog(store, router, Object(request));
  });
  // The answer to something at the home, which the person may have left meanwhile: there it waits for them.
  eventBus.on('supplement-info', () => (wantedStep.value = 'supplement'));
}
