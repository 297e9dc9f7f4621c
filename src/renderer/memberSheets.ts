import type { HttpResponse } from '@/framework/common/http';
import type { Imported, MembersHost, SheetRefusal } from '@/ui/addMembers/host';
import type { OnlineCourseClient } from './onlineCourse';
import { RendererUtils } from './RendererUtils';

interface Result {
  resultCode: number;
  resultDesc: string;
}

interface Parts {
  client: Pick<OnlineCourseClient, 'get' | 'post'>;
  classId: string;
  /** Why a sheet was not taken, by the service's code; without one it hasn't answered. */
  refusal(code?: number): SheetRefusal;
  /** The person is to hear that there is no template. */
  templateRefused(code?: number): void;
}

const ECOCS = '/edu/edge/ecocs/v1/';
/** `addType` and `result` of the usage event. */
const BY_ACCOUNT = 2;
const [SUCCEED, FAILED] = [1, 2] as const;

const bodyOf = <T>(sent: Promise<HttpResponse<T>>) => sent.then(({ data }) => data, () => undefined);

/** The sheets with which the online-course service takes people into a class. */
export function memberSheets({ client, classId, refusal, templateRefused }: Parts): NonNullable<MembersHost['sheets']> {
  return {
    async import(file): Promise<Imported | SheetRefusal> {
      const form = new FormData();
      form.append('file', file);
      form.append('fileSize', String(file.size));
      const answer = await bodyOf(
        client.post<({ result: Result } & Imported) | undefined>(`${ECOCS}class/${encodeURIComponent(classId)}/member/import`, form),
      );
      if (answer?.result.resultCode === 0) {
        const [successNum, failedNum] = [Number(answer.successNum), Number(answer.failedNum)];
        RendererUtils.reportImportMember(BY_ACCOUNT, classId, SUCCEED, successNum, failedNum);
        return { successNum, failedNum, failedItems: answer.failedItems };
      }
      RendererUtils.reportImportMember(BY_ACCOUNT, classId, FAILED, undefined, undefined, answer?.result);
      return refusal(answer?.result.resultCode);
    },

    async fetchTemplate() {
      const bytes = await bodyOf(client.get<Uint8Array<ArrayBuffer>>(`${ECOCS}template`, { responseType: 'bytes' }));
      const refused = bytes && refusalIn(bytes);
      const outcome = refused ?? (bytes ? 'success' : 'enter catch failed!');
      RendererUtils.reportDevEvent('ImportStudents', 'download', 'getTemplate', outcome);
      if (bytes && !refused) return bytes;
      templateRefused(refused?.resultCode);
      return undefined;
    },
  };
}

/** The service's answer in place of the file. */
function refusalIn(bytes: Uint8Array): Result | undefined {
  try {
    return (JSON.parse(new TextDecoder().decode(bytes)) as { result: Result }).result;
  } catch {
    return undefined;
  }
}
