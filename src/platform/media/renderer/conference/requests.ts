import { MEETING_CODE, type EntranceRequests } from '../../common/meetings';
import { NOT_REACHED, type ConfResponse } from './types';

/** Milliseconds that the server has for an answer. */
const PATIENCE = 15_000;

/** The part of the application's HTTP client that is used here. Its errors have the answer's `status`, or 0 without one. */
export interface HttpPoster {
  get<T>(url: string, options: { timeout: number }): Promise<{ data: T }>;
  post<T>(
    url: string,
    body: object,
    options: { headers: Record<string, string>; timeout: number },
  ): Promise<{ data: T }>;
}

interface Access {
  server: string;
  accessToken: string;
  http: HttpPoster;
}

/** Ends in every case with an answer. */
export async function ask<Name extends keyof EntranceRequests>(
  name: Name,
  request: EntranceRequests[Name][0],
  { server, accessToken, http }: Access,
): Promise<ConfResponse<EntranceRequests[Name][1]>> {
  const headers = { authorization: `Bearer ${accessToken}` };
  try {
    const { data } = await http.post<ConfResponse<EntranceRequests[Name][1]>>(`${server}/${name}`, request, {
      headers,
      timeout: PATIENCE,
    });
    return data.code === MEETING_CODE.OK ? data : { code: data.code, msg: data.msg };
  } catch (error) {
    return failureOf(error);
  }
}

/** Reads what lies at an address; anybody may. */
export async function read<Content>(address: string, http: HttpPoster): Promise<ConfResponse<Content>> {
  try {
    return { code: MEETING_CODE.OK, msg: '', result: (await http.get<Content>(address, { timeout: PATIENCE })).data };
  } catch (error) {
    return failureOf(error);
  }
}

function failureOf(error: unknown): ConfResponse<never> {
  const { status, message } = error as Error & { status?: number };
  return { code: status || NOT_REACHED, msg: message };
}
