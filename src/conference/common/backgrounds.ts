import { serviceKey } from '@/framework/common/service';
import { WINDOW_KIND } from '@/framework/common/windows';

/** What the controller does for the pictures that people can put behind themselves. */
export interface Backgrounds {
  /** Keeps them by the ends of their addresses. Answers whether all are there now; those that are already come only `anew`. */
  fetch(addresses: string[], anew: boolean): Promise<boolean>;
  /** The processor's model: some may be too slow. */
  getProcessor(): string;
}
export const BACKGROUNDS = serviceKey<Backgrounds>('conference-backgrounds', [WINDOW_KIND.CONFERENCE]);

/** Below the application's own host. */
export const BACKGROUNDS_PATH = '/-/conference/backgrounds/';

export const backgroundAddress = (name: string) => BACKGROUNDS_PATH + encodeURIComponent(name);
