/*
 * Wires the meeting window into the controller. A request to open creates a `Meeting`, held in one
 * variable that the close handler and the contacts relay read later and that is emptied when this
 * meeting reports its end. Minimise and close wishes from the meeting window go back to its page
 * as notices, so that the page can react first. The background pictures get a service and a path
 * on the page server.
 */
import { cpus } from 'node:os';
import { join } from 'node:path';
import { MAIN_EVENTS } from '@/common/messages';
import { WINDOW_KIND } from '@/framework/common/windows';
import { scopedLogger, server } from '@/framework/main';
import type { MainModule } from '@/main/application';
import { BackgroundPictures } from '@/main/backgroundPictures';
import { relay } from '@/main/relay';
import { BACKGROUNDS, BACKGROUNDS_PATH } from '../common/backgrounds';
import { CONFERENCE_EVENTS, CONFERENCE_MAIN_EVENTS, CONFERENCE_RELAYS } from '../common/messages';
import { Meeting } from './meeting';

const logger = scopedLogger('index', 'conference');

/** The meetings' side in the controller: the meeting window and its messages. */
const start: MainModule = (app) => {
  const { messages, server: pages, userData } = app.runtime;
  const fromMeeting = { from: [WINDOW_KIND.CONFERENCE] };
  let meeting: Meeting | undefined;

  messages.on(CONFERENCE_MAIN_EVENTS.OPEN, (_sender, conferenceData) => {
    // While a meeting is active, a second request only shows its window, and the new data is
    // dropped. Until the browser has opened that window there is nothing to show.
    if (meeting?.isActive) return meeting.window?.show();
    const opened = new Meeting(app, conferenceData, () => {
      // An ended meeting can be replaced while its window still lives, so its late end must not
      // clear the newer one.
      if (meeting === opened) meeting = undefined;
    });
    meeting = opened;
  });
  messages.on(CONFERENCE_MAIN_EVENTS.CLOSE, (_sender, request) => {
    if (meeting) meeting.close(request);
    else logger.error('abnormal close: there is no meeting window');
  });
  messages.on(CONFERENCE_MAIN_EVENTS.HIDDEN, async ({ window }) => {
    if (!(await window.checkMinimised())) window.page.send(CONFERENCE_EVENTS.SCREEN_LOCKED, true);
  });
  messages.on(CONFERENCE_MAIN_EVENTS.SHOW, ({ window }) => {
    if (window.isMinimised) window.maximise();
    window.show();
    // Set and taken back at once: the window comes up above the others but doesn't stay pinned
    // there.
    window.setAlwaysOnTop(true);
    window.setAlwaysOnTop(false);
  });
  messages.on(MAIN_EVENTS.MINIMISE, (page) => page.send(CONFERENCE_EVENTS.STOP_VIDEO), fromMeeting);
  messages.on(MAIN_EVENTS.CLOSE, (page) => page.send(CONFERENCE_EVENTS.EXIT), fromMeeting);

  const pictures = new BackgroundPictures(join(userData, 'ReceiveImage/conference'));
  server.registerService(BACKGROUNDS, {
    fetch: (addresses, anew) => pictures.fetch(addresses, anew),
    // Node gives an empty list where the system doesn't tell its processors.
    getProcessor: () => cpus()[0]?.model ?? '',
  });
  pages.mount(pages.host, BACKGROUNDS_PATH, pictures.handler);

  const { CONTACTS_WANTED, CONTACTS, INVITATION } = CONFERENCE_RELAYS;
  relay(messages, [CONTACTS_WANTED, INVITATION], () => app.mainWindow);
  relay(messages, [CONTACTS], () => meeting?.window);
};

export default start;
