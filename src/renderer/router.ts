import { createRouter, createWebHashHistory, type Router } from 'vue-router';

/** The shell's pages; features add theirs. */
export function createShellRouter(): Router {
  const router = createRouter({
    history: createWebHashHistory(),
    routes: [
      { path: '/', redirect: '/login' },
      { path: '/login', component: () => import('./pages/LandingPage.vue') },
      { path: '/loginUnload', component: () => import('./pages/LoginUnload.vue') },
      { path: '/agreement', name: 'agreement', component: () => import('./pages/SignAgreement.vue') },
      { path: '/settings', component: () => import('./settings/Settings.vue') },
      { path: '/guide', name: 'guide', component: () => import('./pages/GuidePage.vue') },
      { path: '/loading', name: 'loading', component: () => import('./pages/LoadingPage.vue') },
    ],
  });
  // A navigation that is refused, aborted or redundant gives its failure as the value: callers push without care.
  const push = router.push.bind(router);
  router.push = (to) => push(to).catch((failure) => failure);
  return router;
}
