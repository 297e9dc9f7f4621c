import { parseBigJson } from '@/common/bigJson';
import { HTTP_ERROR, httpClient, HttpError } from '@/framework/common/http';
import { scopedLogger } from '@/framework/common/logger';
import { i18n } from '@/langs';
import type { RootStore } from '@/renderer/store/root';
import { IM_APP_ID, IM_VERSION } from '../../common/application';
import { forSameUser, SignedOut } from '../database';
import type { SnsAccess } from './access';
import type { ReplyName, SnsAnswer, SnsBody, SnsOperation, SnsReplies } from '@/common/socialNetwork';

const log = scopedLogger('fetch', 'imsns');
const loginLog = scopedLogger('login', 'imsns');

const QUERY = `?version=0111&clientversion=${IM_VERSION}`;
const TIMEOUT = 15_000;
const SESSION_EXPIRED = 1002;
const PHONE_NEEDED = 1030;

const LOGIN_TRIES = 3;
/** So many logins may heal expired sessions within the time. */
const LOGINS = 3;
const LOGINS_WITHIN = 60_000;
/** After one notice about the network there is no other for so long. */
const SILENCE = 15_000;

export interface SnsParts {
  root: RootStore;
  /** Tells something in passing. */
  mesBox(text: string): void;
}

interface Reply<Operation extends SnsOperation> {
  answer: SnsAnswer<Operation> | undefined;
  cookie: string;
}

/** Error texts may go to a log only without addresses. */
export function withoutAddress(text: string): string {
  return text.replace(/\d{1,3}(?:\.\d{1,3}){3}/, '*.*.*.*');
}

/** The client of the social-network service. An expired session is opened again, and the requests that met it repeated. */
export class SnsClient {
  readonly #http = httpClient.create({ timeout: TIMEOUT, responseType: 'text' });
  #cookie = '';
  #healing?: Promise<void>;
  #healed = 0;
  #countedSince = Date.now();
  #silentUntil = 0;
  #background = 0;
  #unanswered = 0;

  constructor(
    private readonly parts: SnsParts,
    private readonly access: SnsAccess,
  ) {}

  /** False until the server has answered the sign-in. */
  get hasSession(): boolean {
    return this.#cookie !== '';
  }

  /** How many requests have got no usable answer. */
  get unanswered(): number {
    return this.#unanswered;
  }

  /** Does some work. False when the server left something unanswered meanwhile, whoever has asked for it. */
  async isAnswering(work: () => Promise<unknown>): Promise<boolean> {
    const before = this.#unanswered;
    await work();
    return this.#unanswered === before;
  }

  /** Work that no person waits for tells nothing of the way to the server. */
  async inBackground<T>(work: () => Promise<T>): Promise<T> {
    this.#background++;
    try {
      return await work();
    } finally {
      this.#background--;
    }
  }

  /**
   * Completes with nothing when no usable answer came. Fails when an expired session can't be opened again, and with
   * `SignedOut` when the user has changed meanwhile.
   */
  async post<Operation extends SnsOperation>(
    operation: Operation,
    given: SnsBody = {},
  ): Promise<SnsAnswer<Operation> | undefined> {
    const body = { userID: this.#userId(), ...given };
    for (;;) {
      const cookie = this.#cookie;
      const answer = await this.#try(operation, body, cookie);
      if (!answer) this.#unanswered++;
      const code = Number(answer?.resultCode);
      if (code === PHONE_NEEDED) this.parts.mesBox(i18n.t('IM_MODULE.OV_Message_CreateGroup_SetMobileNumber'));
      if (code !== SESSION_EXPIRED) return answer;
      // Somebody else's request may have healed the session while this one was on its way.
      if (cookie !== this.#cookie) continue;
      this.#healing ??= this.#heal().finally(() => (this.#healing = undefined));
      await this.#healing.catch((error: unknown) => {
        this.#unanswered++;
        throw error;
      });
    }
  }

  /** The reply alone; nothing as well when the operation was refused. */
  async ask<Operation extends SnsOperation>(
    operation: Operation,
    body?: SnsBody,
  ): Promise<SnsReplies[Operation] | undefined> {
    const answer = await this.post(operation, body);
    return answer && Number(answer.resultCode) === 0 ? (answer[replyName(operation)] ?? {}) : undefined;
  }

  /** Opens a session. Fails unless the server accepts and gives a cookie. */
  async login(details: object = {}): Promise<void> {
    const traceId = crypto.randomUUID();
    const body = {
      deviceType: 0,
      appID: IM_APP_ID,
      accessToken: this.access.accessToken(),
      channel: '21000000',
      ...details,
    };
    const headers = { 'x-traceid': traceId };
    const { answer, cookie } = await this.#send('ISNS/LoginSNS', this.access.baseOf(), headers, body);
    const code = answer?.resultCode;
    loginLog.info(`LoginSNS, traceid:${traceId}, resultCode:${code}`);
    if (Number(code) !== 0 || !cookie) throw new Error(`The sign-in was refused with ${code}`);
    this.#cookie = cookie;
    this.parts.root.updateSnsCookie(cookie);
  }

  /** Closes the session, which is forgotten here at once. */
  async logout(userID: string): Promise<SnsAnswer<'ISNS/logoutSNS'> | undefined> {
    const headers = { 'x-traceid': crypto.randomUUID(), cookie: this.#cookie };
    this.#cookie = '';
    this.#healing = undefined;
    const { answer } = await this.#send('ISNS/logoutSNS', this.access.baseOf(), headers, { userID, level: 1 });
    return answer;
  }

  async #try<Operation extends SnsOperation>(operation: Operation, body: SnsBody, cookie: string) {
    const traceId = crypto.randomUUID();
    const country = body.rCY || body.frdrCY || body.otherUserList?.[0]?.rCY;
    const headers: Record<string, string> = { 'x-traceid': traceId, cookie };
    if (country) Object.assign(headers, { 'x-appID': IM_APP_ID, 'x-accessToken': this.access.accessToken() });
    try {
      const { answer } = await this.#send(operation, this.access.baseOf(country), headers, body);
      log.info(`resultCode:${answer?.resultCode},traceid:${traceId}`);
      return answer;
    } catch (error) {
      if (error instanceof SignedOut) throw error;
      log.error(`SNS request fail, error message:${withoutAddress((error as Error).message)}`);
      this.#tell(error);
      return undefined;
    }
  }

  async #send<Operation extends SnsOperation>(
    operation: Operation,
    base: string,
    headers: Record<string, string>,
    body: object,
  ): Promise<Reply<Operation>> {
    const url = base + operation + QUERY;
    log.info(`url:${url} ,traceid:${headers['x-traceid']}`);
    const response = await forSameUser(this.#userId, () => this.#http.post<string>(url, body, { headers }));
    const cookies = [response.headers['set-cookie'] ?? []].flat().map((cookie) => cookie.split(';')[0]);
    const answer = response.data ? (parseBigJson(response.data) as SnsAnswer<Operation>) : undefined;
    return { answer, cookie: cookies.join('; ') };
  }

  async #heal(): Promise<void> {
    if (this.#healed >= LOGINS && Date.now() - this.#countedSince <= LOGINS_WITHIN) throw new Error('Current Limiting');
    try {
      for (let tries = 1; ; tries++) {
        try {
          return await this.login();
        } catch (error) {
          loginLog.error('ReLoginSNS failed:', withoutAddress((error as Error).message));
          if (error instanceof SignedOut) throw error;
          if (tries === LOGIN_TRIES) throw new Error(String(SESSION_EXPIRED), { cause: error });
        }
      }
    } finally {
      this.#healed++;
      if (Date.now() - this.#countedSince > LOGINS_WITHIN) {
        this.#healed = 0;
        this.#countedSince = Date.now();
      }
    }
  }

  #tell(error: unknown): void {
    if (this.#background || Date.now() < this.#silentUntil) return;
    const text = faultText(error);
    if (text) this.parts.mesBox(i18n.t(`IM_MODULE.${text}`));
    if (text || error instanceof SyntaxError) this.#silentUntil = Date.now() + SILENCE;
  }

  readonly #userId = () => this.parts.root.userInfo.userId;
}

const OWN_CODES: readonly string[] = Object.values(HTTP_ERROR);

function faultText(error: unknown): string | undefined {
  if (!(error instanceof HttpError)) return undefined;
  if (error.code === HTTP_ERROR.TIMEOUT) return 'OV_Net_Response_Time_Out';
  // The system's codes say that there was no connection, or that it was lost.
  return OWN_CODES.includes(error.code) ? undefined : 'OV_Message_No_Net';
}

function replyName<Operation extends SnsOperation>(operation: Operation): ReplyName<Operation> {
  const name = operation.split('/')[1]!;
  return `${name[0]!.toUpperCase()}${name.slice(1)}Rsp` as ReplyName<Operation>;
}
