import type { LiveNotice } from '../../common/liveLine';
import { LIVE_DEVICE_FAILED, LIVE_NOT_REACHED, type LiveCastResult } from './types';

/** How a request has ended, and what there is to tell after it. */
export type Answered<Result = never> = [result: LiveCastResult<Result>, notices?: LiveNotice[]];

export const DONE: LiveCastResult<never> = { code: 0 };
export const UNREACHED: LiveCastResult<never> = { code: LIVE_NOT_REACHED, msg: 'The live server is not reached' };
export const NO_DEVICE: LiveCastResult<never> = { code: LIVE_DEVICE_FAILED, msg: 'The device gives nothing' };
