import { MAIN_EVENTS } from '@/common/messages';
import { WINDOW_KIND } from '@/framework/common/windows';
import { scopedLogger, server } from '@/framework/main';
import type { MainModule } from '@/main/application';
import { showMainWindow } from '@/main/mainWindow';
import { relay } from '@/main/relay';
import {
  CLASSROOM_EVENTS,
  CLASSROOM_MAIN_EVENTS,
  type CourseRecord,
  DESK_EVENTS,
} from '../common/messages';
import { BACKGROUNDS_PATH, FILE_HANDLER } from '../common/files';
import { FileHandler } from './fileHandler';
import { Lesson } from './lesson';
import { installToollets } from './toollets';

const logger = scopedLogger('classroom-main-index', 'classroom');

/** Milliseconds in which the desk says that a lesson is open, before its window comes to the front. */
const NOTICE_TIME = 1500;

/** The lessons' side in the controller: the classroom window with its messages, and the teaching tools. */
const start: MainModule = async (app) => {
  const { runtime } = app;
  const { messages, userData } = runtime;
  const fromClassroom = { from: [WINDOW_KIND.CLASSROOM] };
  let lesson: Lesson | undefined;
  const classroomWindow = () => lesson?.window;
  const toollets = await installToollets(app, classroomWindow);
  const files = new FileHandler(userData);
  server.registerService(FILE_HANDLER, files);
  runtime.server.mount(runtime.server.host, BACKGROUNDS_PATH, files.pictures.handler);

  messages.on(CLASSROOM_MAIN_EVENTS.OPEN, (_sender, text) => {
    const course = JSON.parse(text) as CourseRecord;
    if (lesson) {
      app.mainWindow?.page.send(DESK_EVENTS.ALREADY_OPEN);
      app.mainWindow?.page.send(DESK_EVENTS.LOADED);
      setTimeout(() => classroomWindow()?.show(), NOTICE_TIME);
      return;
    }
    const opened = new Lesson(app, course, toollets, () => {
      if (lesson === opened) lesson = undefined;
      // A page that has failed never said so, and the desk is still waiting for it.
      app.mainWindow?.page.send(DESK_EVENTS.LOADED);
    });
    lesson = opened;
  });
  messages.on(CLASSROOM_MAIN_EVENTS.MOUNTED, ({ window }) => lesson?.mounted(window));
  messages.on(CLASSROOM_MAIN_EVENTS.CLOSE, () => {
    if (lesson) lesson.close();
    else logger.info('classroom window not exist.');
  });
  messages.on(CLASSROOM_MAIN_EVENTS.HIDE, ({ window }) => window.minimise());
  // One whose lesson is over is about to close.
  messages.on(CLASSROOM_MAIN_EVENTS.SHOW, ({ window }) => window === classroomWindow() && window.show());
  messages.on(MAIN_EVENTS.CLOSE, (page) => page.send(CLASSROOM_EVENTS.EXIT), fromClassroom);
  messages.on(MAIN_EVENTS.NICKNAME_CHANGED, () => classroomWindow()?.page.send(CLASSROOM_EVENTS.NICKNAME_CHANGED));

  relay(messages, Object.values(DESK_EVENTS), () => app.mainWindow);
  for (const each of [CLASSROOM_MAIN_EVENTS.FOCUS_MAIN, DESK_EVENTS.START_VERIFICATION]) {
    messages.on(each, () => showMainWindow(app), fromClassroom);
  }
};

export default start;
