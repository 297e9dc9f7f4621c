/*
 * Returns a function that first hands the service and where it was opened from to the service
 * route, then navigates. Offline it goes to the broken-network page, otherwise to the group's
 * service page, with the current route params kept.
 */
import { useRoute, useRouter } from 'vue-router';
import type { TeamServiceItem } from '@/common/offers/team';
import { useImsnsStore } from '../../store';
import { useServiceRoute, type ServiceOrigin } from '../../store/serviceRoute';

/** Shows a service of the open group in the drawer. */
export function useOpenService() {
  const router = useRouter();
  const route = useRoute();
  const store = useImsnsStore();
  const service = useServiceRoute();
  return async (item: TeamServiceItem, from: ServiceOrigin): Promise<void> => {
    service.open(item, from);
    await router.push({ name: store.isOffline ? 'networkBroken' : 'groupServicepage', params: route.params });
  };
}
