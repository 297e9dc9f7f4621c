/*
 * Turns a video element's events into reports. The loadstart event sets the time from which the
 * delay of a success or failure is counted, waiting adds a lag, and loadeddata starts periodic
 * reports that run until the video is emptied or the calling scope ends.
 */
import { onScopeDispose } from 'vue';
import { ReportResult } from '../../../common/classroomEnums';
import { classroomReporter } from '../../server/reports';
import { useClassroomStore } from '../../server/store';

/** Milliseconds. */
const PERIOD = 300_000;

/** Reports how well a stream plays in the video, for as long as the component that calls this is there. */
export function reportPlaying(video: HTMLVideoElement, streamId: number): void {
  const roomId = () => useClassroomStore().roomId ?? '';
  let loadStartTime = 0;
  let lags = 0;
  let timer: ReturnType<typeof setInterval> | undefined;

  const reportPeriod = (isFirst: 0 | 1) => {
    classroomReporter.reportPeriodMdedia(roomId(), isFirst, lags, streamId);
    // Each period reports the lags since the report before it.
    lags = 0;
  };
  const reportStart = (result: 1 | 2) =>
    classroomReporter.reportStartPlayOperation({ streamId, delay: Date.now() - loadStartTime, result });
  const stop = () => clearInterval(timer);

  video.addEventListener('loadstart', () => (loadStartTime = Date.now()));
  video.addEventListener('waiting', () => {
    lags++;
    classroomReporter.reportLiveCatton();
  });
  video.addEventListener('loadeddata', () => {
    reportStart(ReportResult.SUCCEED);
    classroomReporter.reportStartPlay(roomId());
    reportPeriod(1);
    // Without this, a second loadeddata would leave the earlier timer running beside the new one.
    stop();
    timer = setInterval(reportPeriod, PERIOD, 0);
  });
  video.addEventListener('error', () => reportStart(ReportResult.FAILED));
  video.addEventListener('emptied', stop);
  onScopeDispose(stop);
}
