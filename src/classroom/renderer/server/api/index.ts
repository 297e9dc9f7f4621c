import { callRollCalls } from './callRoll';
import { classCalls } from './classes';
import { courseCalls } from './courses';
import { groupCalls } from './groups';
import { lessonCalls } from './lessons';
import { otherCalls } from './others';
import { teacherCalls } from './teacher';

/**
 * What desk and lessons ask of the servers. A call ends with the answer's body, whose `result` the caller judges; it
 * fails where no usable answer came.
 */
export const api = {
  ...classCalls,
  ...teacherCalls,
  ...callRollCalls,
  ...courseCalls,
  ...lessonCalls,
  ...groupCalls,
  ...otherCalls,
};
