import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { NOT_REACHED, type ConfResponse } from '@/platform/media/renderer/conference';
import { toast } from '@/ui/toast';

/** What meeting server and client module answer. */
export const ConferenceErrorCodes = {
  CONF_HTTP_STATUS_400: 400,
  CONF_HTTP_STATUS_401: 401,
  CONF_HTTP_STATUS_403: 403,
  CONF_HTTP_STATUS_404: 404,
  JOIN_ERR_CONF_INNER_ERROR: 2000,
  JOIN_ERR_CONF_NOT_EXIT: 2001,
  JOIN_ERR_CONF_NOT_BEGIN: 2002,
  JOIN_ERR_CONF_NOT_END: 2003,
  JOIN_ERR_CONF_ALREADY_JOIN: 2004,
  JOIN_ERR_CONF_ALREADY_END: 2005,
  JOIN_ERR_CONF_WRONG_PASSWORD: 2006,
  JOIN_ERR_CONF_NO_CHAIRMAN: 2007,
  JOIN_ERR_CONF_LOCKED: 2008,
  JOIN_ERR_CONF_EXCEED_LIMIT: 2009,
  JOIN_ERR_CONF_ABORT: 2010,
  CONF_ERR_SHARE_FORBIDDEN: 2014,
  JOIN_ERR_SITE_ID_NULL: 2016,
  CONF_ERR_CONF_SHARE: 2027,
  JOIN_ERR_JOIN_WAITING_ROOM: 2032,
  JOIN_ERR_CONF_UNABLE_TO_JOIN: 2033,
  CONF_ERR_TOPIC_RICK_CONTROL: 2042,
  CONF_QUERY_PUBLIC_UNAUTHORIZED: 2043,
  JOIN_CONF_ADVANCE: 2060,
  NOT_SUPPORT_MULTI_JOIN: 2061,
  JOIN_ERR_IN_MEETING: 2101,
  JOIN_ERR_CONF_CANCELED: 2102,
  JOIN_ERR_CONF_NEGOTIATE_KEY_NULL: 2114,
  JOIN_ERR_CONF_NEGOTIATE_KEY_STR_NULL: 2115,
  JOIN_ERR_CONF_JOIN_FAIL: 2116,
  JOIN_ERR_CONF_EXCEPTION: 2117,
  CONF_FORCE_UPGRADE_VERSION: 5000,
  CONF_ERR_SEND_IM_MSG_UNABLE_TO_JOIN: 5001,
  CONF_ERR_NETWORK: NOT_REACHED,
} as const;

/** Whatever was asked for. Whoever asks tells of all other codes, in the words that fit there. */
const TOASTS: Record<string, string> = {
  503: 'CONFERENCE_MODULE.CONF_ERR_CODE_503',
  2011: 'CONFERENCE_MODULE.CONF_ERR_CODE_2011',
  2014: 'CONFERENCE_MODULE.CONF_ERR_CODE_2014',
  2015: 'CONFERENCE_MODULE.CONF_ERR_CODE_2015',
};

/** What can go wrong with every form for a meeting. */
const FORM_TOASTS: Record<string, string> = {
  [ConferenceErrorCodes.CONF_ERR_TOPIC_RICK_CONTROL]: 'CONFERENCE_MODULE.CONF_TOPIC_RISKY_CREATING_FAILED',
  [ConferenceErrorCodes.CONF_ERR_NETWORK]: 'CONFERENCE_MODULE.CONF_NETWORR_ERR',
  // By the server's clock; the form has asked the computer's.
  [ConferenceErrorCodes.JOIN_ERR_CONF_ALREADY_END]: 'CONFERENCE_MODULE.CONF_START_TIME_TOO_EARLIER_TIPS',
};

const logger = scopedLogger('responses', 'conference');

/** Lists ask for these by themselves, again and again: a reason is told once, until they are answered. */
const REPEATED = ['getConferenceList', 'checkRelations'];
const told = new Map<string, ConfResponse['code']>();

/** Every answer passes here first: it is logged, and what no caller tells of is told. `name`: what was asked for. */
export function responseHandler<Response extends ConfResponse>(name: string, response: Response): Response {
  const { code } = response;
  if (code === 0) {
    told.delete(name);
    return response;
  }
  logger.info(`[responseHandler] ${name}, response code:`, code);
  if (!TOASTS[code] || told.get(name) === code) return response;
  toast(i18n.t(TOASTS[code]), 'error');
  if (REPEATED.includes(name)) told.set(name, code);
  return response;
}

/** True when the person was told what is wrong, here or with the answer. */
export function hashandledErrCode({ code }: ConfResponse): boolean {
  const text = FORM_TOASTS[code];
  if (text) toast(i18n.t(text), 'error');
  return Boolean(text ?? TOASTS[code]);
}

/** Why a meeting that was asked for isn't there. */
export const missingText = ({ code }: ConfResponse): string =>
  code === ConferenceErrorCodes.JOIN_ERR_CONF_NOT_EXIT ? 'CONFERENCE_MODULE.CONF_CONFERENCE_NOT_EXIT_TIP' : 'OV_Login_FailedGetData';
