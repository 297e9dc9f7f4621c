import { WINDOW_KIND } from '@/framework/common/windows';
import { scopedLogger } from '@/framework/main';
import type { MainModule } from '@/main/application';
import { serveComputerSound } from '@/platform/media/main/computerSound';
import { serveScreens } from '@/platform/media/main/screens';

const logger = scopedLogger('share');

/** The windows whose pages can show a screen to others. */
const SHARING = { from: [WINDOW_KIND.CONFERENCE, WINDOW_KIND.CLASSROOM] };

/** What sharing a screen needs of the controller, in meetings and in lessons. */
const start: MainModule = ({ runtime }) => {
  serveScreens(runtime, SHARING);
  serveComputerSound(runtime.messages, SHARING, logger);
};

export default start;
