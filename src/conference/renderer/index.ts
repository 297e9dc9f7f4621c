/*
 * Sets up meetings in a window according to its kind. Windows other than the main one and the
 * meeting's stop once the texts are registered. Those two go on to prepare the meeting client,
 * pass each renewed access token to it and ask for the meeting to be closed on sign-out. Only then
 * does the main window start its part, while the meeting's window adds the route of its page.
 */
import { ACCOUNT_SERVICE } from '@/framework/common/account';
import { WINDOW_KIND } from '@/framework/common/windows';
import { client } from '@/framework/renderer';
import type { TextTable } from '@/langs/catalogue';
import { runtime } from '@/platform/runtime/renderer';
import type { FeatureEntry } from '@/renderer/registry';
import { ConferenceConstants } from '../common/constants';
import { CONFERENCE_MAIN_EVENTS } from '../common/messages';

/** Every window has the texts. The main window has what is around meetings, and their own window the meeting. */
const entry: FeatureEntry = async (registry) => {
  const { eventBus, i18n, router } = registry;
  const isMain = runtime.kind === WINDOW_KIND.MAIN;
  // Both imports start before the texts are awaited, so that code and texts load side by side.
  const code = isMain || runtime.kind === WINDOW_KIND.CONFERENCE ? import('./util') : undefined;
  const mainCode = isMain ? import('./mainWindow') : undefined;
  await Promise.all([
    i18n.addCatalogue('CONFERENCE_MODULE.', import.meta.glob<TextTable>('../langs/*.json', { import: 'default' })),
    i18n.addCatalogue('CONFERENCE_TIMEZONE.TIME_ZONE.', import.meta.glob<TextTable>('../langs/timezones/*.json', { import: 'default' })),
  ]);
  if (!code) return;

  const { prepareConference, updateConfServiceToken } = await code;
  prepareConference();
  client.getService(ACCOUNT_SERVICE).onATUpdated(({ accessToken }) => updateConfServiceToken(accessToken));
  eventBus.on('orvane-logout', () => {
    // Sent whether or not a meeting is open; the controller just logs it when there is none.
    runtime.send(CONFERENCE_MAIN_EVENTS.CLOSE, { closeType: ConferenceConstants.CLOSE_WIN_TYPE_DIRECTLY, value: '' });
  });
  if (mainCode) (await mainCode).startMeetings(registry);
  else router.addRoute({ path: ConferenceConstants.ROUTE_CONFROOM, component: () => import('./room/ConfRoom.vue'), meta: { hasOwnBar: true } });
};

export default entry;
