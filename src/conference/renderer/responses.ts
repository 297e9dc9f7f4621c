import { scopedLogger } from '@/framework/renderer';
import { i18n } from '@/langs';
import { MEETING_CODE } from '@/platform/media/common/meetings';
import { NOT_REACHED, type ConfResponse } from '@/platform/media/renderer/conference';
import { toast } from '@/ui/toast';

/** What meeting server and client module answer. */
export const ConferenceErrorCodes = {
  CONF_HTTP_STATUS_400: 400,
  CONF_HTTP_STATUS_401: 401,
  CONF_HTTP_STATUS_403: MEETING_CODE.FORBIDDEN,
  CONF_HTTP_STATUS_404: 404,
  JOIN_ERR_CONF_INNER_ERROR: 2000,
  JOIN_ERR_CONF_NOT_EXIT: MEETING_CODE.UNKNOWN,
  JOIN_ERR_CONF_NOT_BEGIN: 2002,
  JOIN_ERR_CONF_NOT_END: MEETING_CODE.NOT_ENDED,
  JOIN_ERR_CONF_ALREADY_JOIN: MEETING_CODE.PLACE_LOST,
  JOIN_ERR_CONF_ALREADY_END: MEETING_CODE.ENDED,
  JOIN_ERR_CONF_WRONG_PASSWORD: MEETING_CODE.WRONG_CODE,
  JOIN_ERR_CONF_NO_CHAIRMAN: MEETING_CODE.NO_HOST,
  JOIN_ERR_CONF_LOCKED: MEETING_CODE.LOCKED,
  JOIN_ERR_CONF_EXCEED_LIMIT: MEETING_CODE.FULL,
  JOIN_ERR_CONF_ABORT: 2010,
  CONF_ERR_SHARE_FORBIDDEN: MEETING_CODE.SHARING_FORBIDDEN,
  JOIN_ERR_SITE_ID_NULL: 2016,
  CONF_ERR_CONF_SHARE: MEETING_CODE.SHARING_TAKEN,
  JOIN_ERR_JOIN_WAITING_ROOM: MEETING_CODE.WAITING_ROOM,
  JOIN_ERR_CONF_UNABLE_TO_JOIN: MEETING_CODE.DENIED,
  CONF_ERR_TOPIC_RICK_CONTROL: MEETING_CODE.REFUSED_WORDS,
  CONF_QUERY_PUBLIC_UNAUTHORIZED: MEETING_CODE.CODE_NEEDED,
  JOIN_CONF_ADVANCE: MEETING_CODE.TOO_EARLY,
  NOT_SUPPORT_MULTI_JOIN: 2061,
  JOIN_ERR_IN_MEETING: 2101,
  JOIN_ERR_CONF_CANCELED: 2102,
  JOIN_ERR_CONF_NEGOTIATE_KEY_NULL: 2114,
  JOIN_ERR_CONF_NEGOTIATE_KEY_STR_NULL: 2115,
  JOIN_ERR_CONF_JOIN_FAIL: 2116,
  JOIN_ERR_CONF_EXCEPTION: 2117,
  CONF_FORCE_UPGRADE_VERSION: MEETING_CODE.CLIENT_TOO_OLD,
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
