import { channel } from '@/platform/runtime/common/channel';

/** The name of one more microphone, which hears what the computer plays; it is there while it's wanted. */
export const COMPUTER_SOUND = 'Orvane-computer-sound';

/** False where the computer's sound can't be had. */
export const HEAR_COMPUTER = channel<[on: boolean], boolean>('computer-sound');
/** What the computer plays on now; empty where there is nobody to ask for its sound. */
export const SPEAKERS = channel<[], string>('speakers');
