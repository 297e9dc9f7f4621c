import { provide, shallowReactive, shallowRef, watch, type ShallowRef } from 'vue';
import { routeLocationKey, useRouter, type RouteLocationNormalizedLoaded } from 'vue-router';

/**
 * The last route below the page that calls this, which stays alive while others are shown: for its `RouterView`, and as
 * `useRoute()` of everything inside. Where the window is really, only the router knows.
 */
export function useOwnRoute(): Readonly<ShallowRef<RouteLocationNormalizedLoaded>> {
  const { currentRoute } = useRouter();
  const route = shallowRef(currentRoute.value);
  const [root] = route.value.matched;
  watch(
    currentRoute,
    (next) => {
      if (next.matched[0]?.name === root?.name) route.value = next;
    },
    { flush: 'sync' },
  );

  const members = Object.keys(route.value) as (keyof RouteLocationNormalizedLoaded)[];
  const own = Object.defineProperties(
    {},
    Object.fromEntries(members.map((member) => [member, { get: () => route.value[member], enumerable: true }])),
  );
  provide(routeLocationKey, shallowReactive(own as RouteLocationNormalizedLoaded));
  return route;
}
