import { endLiveActivity, LIVE_ACTIVITY } from '@/common/liveActivity';
import { WINDOW_KIND } from '@/framework/common/windows';
import { scopedLogger, stateStore } from '@/framework/main';
import type { Application } from '@/main/application';
import { openFeatureWindow } from '@/main/featureWindow';
import type { AppWindow } from '@/platform/runtime/main';
import { CLASSROOM_EVENTS, type CourseRecord } from '../common/messages';
import type { Toollets } from './toollets';

const logger = scopedLogger('classroom-main-index', 'classroom');

/** Milliseconds in which the page tells the students, through the servers, that the tools have closed. */
const LAST_WORDS = 1000;

/** Milliseconds after which a page that hasn't shown itself won't any more; its hidden window would block the next lesson. */
const LONGEST_START = 30_000;

/** One lesson and its window. */
export class Lesson {
  /** There once the browser has opened it. */
  window?: AppWindow;
  #isMounted = false;
  #hasEnded = false;

  constructor(
    app: Application,
    course: CourseRecord,
    private readonly toollets: Toollets,
    private readonly ended: () => void,
  ) {
    stateStore().setItem(LIVE_ACTIVITY, 'classroom');
    void this.#open(app, course);
  }

  /** The page is there: the first time, its window is shown. */
  mounted(window: AppWindow): void {
    if (window !== this.window || this.#isMounted) return;
    this.#isMounted = true;
    logger.info('classroom window mounted');
    window.show();
  }

  /** Its page has nothing more to ask. */
  close(): void {
    this.window?.hide();
    this.#end();
    setTimeout(() => this.window?.destroy(), LAST_WORDS);
  }

  async #open(app: Application, course: CourseRecord): Promise<void> {
    const window = await openFeatureWindow(app, {
      kind: WINDOW_KIND.CLASSROOM,
      title: 'Course stream',
      route: course.role === 'student' ? '/classroomWindow/student/StudentHome' : '/classroomWindow/teacher/Port',
      width: 1380,
      height: 840,
      minWidth: 800,
      minHeight: 600,
      keepsDisplayAwake: true,
      handed: () => ({ course }),
      logger,
      ended: () => this.#end(),
    });
    if (!window) return;
    if (this.#hasEnded) return window.destroy();
    this.window = window;
    const givenUp = setTimeout(() => {
      if (this.#isMounted) return;
      logger.error('The classroom window was never mounted');
      window.destroy();
    }, LONGEST_START);
    window.once('closed', () => clearTimeout(givenUp));
    window.on('close', (event) => {
      event.preventDefault();
      // Nobody could ask in a window that doesn't show its page yet.
      if (!this.#isMounted || this.#hasEnded) return this.close();
      window.focus();
      window.page.send(CLASSROOM_EVENTS.EXIT);
    });
  }

  #end(): void {
    if (this.#hasEnded) return;
    this.#hasEnded = true;
    try {
      this.toollets.closeAll();
    } catch (error) {
      logger.error('The tools could not be closed:', error);
    }
    this.window?.page.send(CLASSROOM_EVENTS.CLOSING);
    endLiveActivity('classroom');
    this.ended();
  }
}
