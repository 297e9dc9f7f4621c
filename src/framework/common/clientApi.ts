import { ACCOUNT } from './account';
import { getDeviceId } from './device';
import { formText, httpClient, updateWanted, type HttpClient, type HttpOptions, type HttpRequest } from './http';
import { injector } from './injector';
import { runFacts } from './runFacts';

/** The fields that every request to the client API begins with. */
export interface CommonParams {
  net: number;
  code: string;
  serviceType: string;
  ver: string;
  /** The controller's start time. */
  apsid: string;
  clientPackage: string;
  deviceId: string;
  deviceIdType: string;
  deviceType: number;
}

export async function getCommonParams(): Promise<CommonParams> {
  return {
    net: 1,
    code: '0000',
    serviceType: '35',
    ver: '1.0',
    apsid: runFacts.startTime,
    clientPackage: 'com.quandor.orvane',
    deviceId: await getDeviceId(),
    deviceIdType: '9',
    deviceType: 2,
  };
}

/** The answer's result code that asks for a newer client. */
const UPDATE_WANTED = 5;

/**
 * A client for the client API: `post('', { method: 'client.login', … })` sends the common fields, the account's `sid`
 * and the given fields as a form. A given field replaces a common one of the same name in its place.
 */
export function createHttpClient(options: HttpOptions): HttpClient {
  return httpClient.create(options, {
    before: addCommonFields,
    after({ data }) {
      if ((data as { rtnCode?: unknown } | undefined)?.rtnCode === UPDATE_WANTED) updateWanted();
    },
  });
}

async function addCommonFields({ body, headers, ...request }: HttpRequest): Promise<HttpRequest> {
  const common = await getCommonParams();
  const account = injector.get(ACCOUNT);
  if (!account) throw new Error('The account is not there yet');
  return {
    ...request,
    headers: { 'content-type': 'application/x-www-form-urlencoded', ...headers },
    body: formText({ ...common, sid: account.getAccountInfo().sid, ...(body as Record<string, unknown> | undefined) }),
  };
}
