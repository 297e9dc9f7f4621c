import { RendererUtils } from '@/renderer/RendererUtils';
import { deskReports } from './desk';
import { lessonReports } from './lesson';

const { reportDevEvent, reportImportMember } = RendererUtils;

/** The usage events of desk and lessons. */
export const classroomReporter = { ...lessonReports, ...deskReports, reportDevEvent, reportImportMember };
