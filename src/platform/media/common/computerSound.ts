import { channel } from '@/platform/runtime/common/channel';

/** The name of one more microphone, which hears what the computer plays; it is there while it's wanted. */
export const COMPUTER_SOUND = 'Orvane-computer-sound';

/** False where the computer's sound can't be had. */
export const HEAR_COMPUTER = channel<[on: boolean], boolean>('computer-sound');
/** Whether there is anything to ask for it. */
export const HAS_COMPUTER_SOUND = channel<[], boolean>('computer-sound-there');
/** Told to the page that has it: other devices are in use now, and what is open may come from one of them. */
export const SOUND_MOVED = channel('computer-sound-moved');
/** Told by a page that finds no loudspeakers and no microphones any more. */
export const SOUND_LOST = channel('sound-lost');
