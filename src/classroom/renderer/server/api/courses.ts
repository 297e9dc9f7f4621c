import { ReportResult } from '../../../common/classroomEnums';
import type { Answer, SeriesInfo, SeriesPlan } from '../../../common/records';
import { classroomReporter as reporter } from '../reports';
import { request } from '../request';
import type { SeriesDraft } from '../store';
import { changeOf, reported, resultOf, type With } from './answers';
import { classroomApiPaths as paths } from './paths';

type Query = Record<string, string | number>;

export interface SeriesRequest extends Omit<SeriesPlan, 'audienceClassList'> {
  id?: string;
  requestId: string;
  audienceClassList?: { classId: string }[];
}

type SeriesAnswer = With<{ data: SeriesInfo }>;
type DraftAnswer = With<{ data: SeriesDraft }>;

export const courseCalls = {
  createSeries: (course: SeriesRequest) =>
    changeOf('create series', request.post<SeriesAnswer>(paths.createSeries, course)),

  updateSeries: (id: string, course: SeriesRequest) =>
    changeOf('update series', request.put<SeriesAnswer>(`${paths.operateSeries}${id}`, course)),

  deleteSeries: (id: string) => resultOf('delete series', request.delete<Answer>(`${paths.operateSeries}${id}`)),

  /** `showSectionDetail` 1 brings its lessons, `sectionStatus` those of one status only. */
  getSeriesDetail: (id: string, params?: { showSectionDetail?: number; sectionStatus?: number }) =>
    resultOf('get series detail', request.get<SeriesAnswer>(`${paths.operateSeries}${id}`, { params })),

  querySeriesList: (params: Query) =>
    resultOf(
      'get series list',
      request.get<With<{ data: SeriesInfo[]; totalCount: number }>>(paths.querySeriesList, { params }),
    ),

  getSeriesByDisplayId: (displayId: string) =>
    resultOf('get series by displayId', request.get<SeriesAnswer>(`${paths.getSeriesByDisplayId}${displayId}`)),

  deleteCourse: (id: string) =>
    reported(resultOf('delete Course', request.delete<Answer>(`${paths.deleteCourse}${id}`)), (result) =>
      reporter.reportDeleteCourse(result.resultCode ? ReportResult.FAILED : ReportResult.SUCCEED, id, result),
    ),

  querySeriesDraftList: () =>
    resultOf('query Series Draft List', request.get<With<{ data: SeriesDraft[] }>>(paths.querySeriesDraftList)),

  getSeriesDraftDetail: (id: string) =>
    resultOf('get Series Draft Detail', request.get<DraftAnswer>(`${paths.getSeriesDraftDetail}${id}`)),

  deleteSeriesDraft: (id: string) =>
    resultOf('delete Series Draft', request.delete<Answer>(`${paths.deleteSeriesDraft}${id}`)),

  saveSeriesDraft: (draft: SeriesDraft) =>
    resultOf('save Series Draft', request.put<DraftAnswer>(paths.saveSeriesDraft, draft)),

  publishSeriesDraft: (draft: SeriesDraft) =>
    changeOf('publish Series Draft', request.post<With<{ data?: SeriesInfo }>>(paths.publishSeriesDraft, draft)),
};
