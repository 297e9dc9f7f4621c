import { rzpUtil } from '@/common/rzpUtil';
import { sysConfig } from '@/common/sysConfig';
import { scopedLogger } from '@/framework/common/logger';
import { report } from '@/framework/common/reporter';
import type { AccountInfo, ChatType, ConversationState, ImRoutes, ReceivedCipher, ReceivedMessage } from '@/platform/im/common/types';
import { IM, type Errand, type HandlerOptions, type SendableMessage } from '@/platform/im/renderer';
import type { RootStore } from '@/renderer/store/root';
import type { MessageDatabase } from '../../common/database';
import { CHAT_TYPE } from '../../common/messageValues';
import type { Chat } from '../session';

const log = scopedLogger('IMSDK', 'imsns');
const sdkLog = scopedLogger('ModuleSNS', 'imsdk');

/** Milliseconds that the module has to say whether a conversation is encrypted. */
const PATIENCE = 10_000;

export interface SdkParts {
  userId: string;
  root: Pick<RootStore, 'userInfo'>;
  database: Pick<MessageDatabase, 'queryGroupSite' | 'queryUserSite' | 'queryCipherMessages'>;
  connection: Required<HandlerOptions>['connectionCallback'];
  /** What it returns is awaited before the next message comes. */
  accept(message: ReceivedMessage): unknown;
  /** Hears up to which number messages were missed, before they come. */
  missed(upTo: number): void;
  /** Hears up to which version no message is missing any more. */
  caughtUp(version: number): void;
  asked: Required<HandlerOptions>['onAsked'];
  acknowledged: Required<Required<HandlerOptions>['singleChatCallback']>['onAck'];
  recalled: Required<HandlerOptions>['onRetractCallback'];
  recallTimes: Required<HandlerOptions>['onRetractConfig'];
  mCode: Required<HandlerOptions>['onMCodeCallback'];
}

interface Place {
  countryCode: string;
  siteId: string;
}

/** One signing in's way to the IM client module. */
export class IMSDK {
  /** Also true while a login is on its way. */
  imIsLogined = false;
  /** When the last login began. */
  loginIMStartTime = 0;
  #version = 0;
  readonly #handler: InstanceType<typeof IM.ModuleHandler>;
  /** Nobody moves while a person is signed in. */
  readonly #places = new Map<string, Place>();
  readonly #encryption = new Map<string, { answer: Promise<boolean | undefined>; settle(isOn?: boolean): void }>();

  constructor(private readonly parts: SdkParts) {
    const chat = { onAck: parts.acknowledged, onMessage: parts.accept };
    this.#handler = new IM.ModuleHandler({
      moduleName: 'ModuleSNS',
      env: 'prod',
      needEncrypt: sysConfig.IMMsgEncrypt,
      connectionCallback: parts.connection,
      singleChatCallback: chat,
      groupChatCallback: chat,
      onAsked: parts.asked,
      onRetractCallback: parts.recalled,
      onRetractConfig: parts.recallTimes,
      onMCodeCallback: parts.mCode,
      getCipherMsgCallback: (chatType, id, reply) =>
        void this.#storedCiphers(chatType, id).then(reply, (error) => log.error(error)),
      getCovMsgCallback: {
        onReceiveCovList: (conversations) => this.#fetchMissed(conversations),
        onFinished: ({ result, version }) => {
          log.info('The missed messages are here:', result);
          if (version !== undefined) parts.caughtUp(version);
        },
        onError: (error) => log.error('The missed messages could not be fetched:', error),
      },
      encryptStatusCallback: ({ id, encryptStatus }) => this.#encryption.get(id)?.settle(encryptStatus),
      getRzpByCountry: routesOf,
      reporterInstance: { report: (id, label, body, flag) => report(id, label, body as Record<string, unknown>, flag) },
      IMLog: {
        d: (tag, text) => sdkLog.debug(`IM---[${tag}]------${text}`),
        i: (tag, text) => sdkLog.info(`IM---[${tag}]------${text}`),
        w: (tag, text) => sdkLog.warn(`IM---[${tag}]------${text}`),
        e: (tag, text) => sdkLog.error(`IM---[${tag}]------${text}`),
      },
      onError: (error) => log.error('IM Error: ', error),
    });
  }

  setAccountInfo(info: AccountInfo): void {
    this.#handler.setAccountInfo(info);
  }

  /** The outcome comes through `connection`. */
  login(rzp: ImRoutes): void {
    this.imIsLogined = true;
    this.loginIMStartTime = Date.now();
    this.#handler.login({ env: 'prod', rzp });
  }

  logout(): void {
    this.imIsLogined = false;
    this.#handler.logout();
    for (const { settle } of this.#encryption.values()) settle();
  }

  /** Asks for what came after the version; without one, for what no client of the account has fetched. */
  getConversationList(version?: number): void {
    this.#version = version ?? 0;
    this.#handler.getConversationList(version);
  }

  getMCode(): void {
    this.#handler.getMCode();
  }

  async sendMsg(message: SendableMessage): Promise<void> {
    const address = await this.#addressOf({ chatType: message.chatType, id: message.receiver });
    log.info('send Msg:', message.msgId, address);
    this.#handler.sendMsg(Object.assign(message, address));
  }

  async retractMsg(chat: Chat, messageId: string, seq: string | null): Promise<void> {
    const message = new IM.SNSRetractMessage({ id: messageId, to: chat.id, type: chat.chatType, seq: seq ?? 0 });
    log.info('$retractMsg', messageId, seq);
    this.#handler.retractMsg(Object.assign(message, await this.#addressOf(chat)));
  }

  /** Gives up what was told as failed: unless it is on its way already, it never happens. */
  drop(errand: Errand, messageId: string): void {
    this.#handler.drop(errand, messageId);
  }

  /** Whether the conversation is encrypted; nothing where that can't be found out. */
  initConversation({ chatType, id }: Chat, country: string): Promise<boolean | undefined> {
    const waiting = this.#encryption.get(id);
    if (waiting) return waiting.answer;
    let settle!: (isOn?: boolean) => void;
    const answer = new Promise<boolean | undefined>((resolve) => (settle = resolve));
    const timer = setTimeout(settle, PATIENCE);
    this.#encryption.set(id, { answer, settle });
    this.#handler.initConversation(chatType, id, country);
    return answer.finally(() => {
      clearTimeout(timer);
      this.#encryption.delete(id);
    });
  }

  /** The country and site of a receiver; the user's own where they aren't known. */
  async getPeerSite({ chatType, id }: Chat): Promise<Place> {
    const known = this.#places.get(id);
    if (known) return known;
    const { database, userId } = this.parts;
    const own = this.#ownPlace();
    if (id === userId) return own;
    const [row] = await (chatType === 'chat' ? database.queryUserSite(id) : database.queryGroupSite(id));
    if (!row?.national_code) return own;
    const place = { countryCode: row.national_code, siteId: String(row.site_id ?? '') };
    this.#places.set(id, place);
    return place;
  }

  #ownPlace(): Place {
    const { countryCode = '', siteId = '' } = this.parts.root.userInfo;
    return { countryCode, siteId: String(siteId) };
  }

  async #addressOf(chat: Chat) {
    const from = this.#ownPlace();
    const to = await this.getPeerSite(chat);
    return {
      fromCountryCode: from.countryCode,
      fromSiteId: from.siteId,
      toCountryCode: to.countryCode,
      toSiteId: to.siteId,
    };
  }

  #fetchMissed(conversations: ConversationState[]): void {
    this.parts.missed(Math.max(this.#version, ...conversations.map(({ seq }) => seq)));
    for (const { id: covId, readSeq: localSeq, seq } of conversations) {
      if (seq > localSeq) this.#handler.getCoversationMsg({ covId, seq, localSeq, order: '0' });
    }
  }

  async #storedCiphers(type: ChatType, conversationId: string) {
    const number = type === 'chat' ? CHAT_TYPE.SINGLE : CHAT_TYPE.GROUP;
    const rows = await this.parts.database.queryCipherMessages(number, conversationId);
    return rows.map(({ msg_data1 }) => {
      const { msgId: id, sender: from, receiver: to, ...message } = JSON.parse(msg_data1 ?? '{}') as ReceivedCipher;
      return new IM.SNSCipherMessage({ ...message, id, from, to, type });
    });
  }
}

/** The messaging servers of a country; the record of its service comes first, its own addresses win. */
function routesOf(country: string): ImRoutes | undefined {
  const { imUrl, snsGroupUrl } = rzpUtil.getAppUrlsByCountry(country);
  return imUrl && { ckmServerUrl: snsGroupUrl.replace('client/', ''), ...imUrl, trsV2ServerUrl: '' };
}
