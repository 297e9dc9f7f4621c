import { channel } from '@/platform/runtime/common/channel';

/**
 * A page's connection to the message server runs through the controller. `connection` is a random name that the page
 * chooses. Opening ends an earlier connection of the same page and module; it fails when the server can't be reached.
 */
export const IM_OPEN = channel<[connection: string, module: string, route: string]>('im-open');
export const IM_SEND = channel<[connection: string, frame: string]>('im-send');
export const IM_CLOSE = channel<[connection: string]>('im-close');

export const IM_FRAME = channel<[connection: string, frame: string]>('im-frame');
export const IM_ENDED = channel<[connection: string, code: number, reason: string]>('im-ended');
