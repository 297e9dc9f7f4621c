import type { AccountInfo, ChatType, ConnectionFailure, ReceivedMessage } from '@/platform/im/common/types';
import { connectIm, IM, type HandlerOptions } from '@/platform/im/renderer';
import { testClient, type SignedIn } from '../../service/testing';
import { TestPage } from './testPage';

/** A page that has messaging. */
export class MessagingPage extends TestPage {
  constructor() {
    super();
    connectIm(this.line);
  }
}

export interface Device {
  deviceId: string;
  deviceCategory: string;
  subDeviceCategory: string;
}

export const PC: Device = { deviceId: 'pc-1', deviceCategory: 'PC', subDeviceCategory: 'pc' };
export const PHONE: Device = { deviceId: 'phone-1', deviceCategory: 'phone', subDeviceCategory: 'phone' };

export interface PersonOptions extends Partial<HandlerOptions> {
  device?: Device;
  /** The number of the last message that was stored, as a client keeps it. */
  mark?: number;
}

/** Somebody who uses the module as the messaging core does. */
export class Person {
  readonly page = new MessagingPage();
  readonly userId: string;
  readonly handler: InstanceType<typeof IM.ModuleHandler>;
  readonly received: ReceivedMessage[] = [];
  readonly acknowledged = new Map<string, number>();
  readonly failures: ConnectionFailure[] = [];
  readonly #account: AccountInfo;
  readonly #route: string;
  mark?: number;

  constructor(
    address: string,
    { userId, accessToken }: SignedIn,
    { device = PC, mark, ...options }: PersonOptions = {},
  ) {
    this.userId = userId;
    this.mark = mark;
    this.#route = testClient(address).addresses.trsServerUrl;
    const chat = {
      onAck: ({ msgId, result }: { msgId: string; result: number }) => void this.acknowledged.set(msgId, result),
      onMessage: async (message: ReceivedMessage) => {
        await new Promise((resolve) => setImmediate(resolve));
        this.received.push(message);
        this.mark = Math.max(this.mark ?? 0, message.seq);
      },
    };
    const moduleName = options.moduleName ?? 'ModuleSNS';
    this.handler = new IM.ModuleHandler({
      moduleName,
      needEncrypt: true,
      singleChatCallback: chat,
      groupChatCallback: chat,
      connectionCallback: {
        onSuccess: () => this.handler.getConversationList(this.mark),
        onFail: (failure) => void this.failures.push(failure),
      },
      getCovMsgCallback: {
        onReceiveCovList: (conversations) => {
          for (const { id: covId, readSeq: localSeq, seq } of conversations) {
            if (seq > localSeq) this.handler.getCoversationMsg({ covId, seq, localSeq, order: '0' });
          }
        },
      },
      ...options,
    });
    this.#account = {
      uid: userId,
      clientId: '1',
      appid: 'test',
      appversion: '1',
      regionId: '-1',
      protocolVer: '1.0',
      mode: 'windows',
      accesstoken: accessToken,
      serviceid: '99',
      channel: '',
      dataPath: '',
      serCountry: 'DE',
      module: moduleName,
      ...device,
    };
    this.handler.setAccountInfo(this.#account);
    this.login();
  }

  login(): void {
    this.handler.login({ env: 'prod', rzp: { trsServerUrl: this.#route }, agent: null });
  }

  renew(accesstoken: string): void {
    this.handler.setAccountInfo({ ...this.#account, accesstoken });
  }

  send(body: string, to: string, type: ChatType = 'chat', id: string = crypto.randomUUID()): string {
    this.handler.sendMsg(new IM.SNSTextMessage({ id, from: this.userId, to, type, body }));
    return id;
  }

  /** Ends once the server has dealt with everything that was asked before. */
  async settled(): Promise<void> {
    const isAnswered = () => this.page.frames.slice(asked).some((frame) => frame.includes('{"code":"'));
    const asked = this.page.frames.length;
    this.handler.getMCode();
    while (!isAnswered()) await new Promise((resolve) => setImmediate(resolve));
  }

  /** The texts that came from elsewhere, and "-" and its id for each message taken back there. */
  get texts(): string[] {
    return this.received.flatMap((message) => {
      if (message.msgType === 'echo') return [];
      if (message.action === 'retract') return [`-${message.retractMsgId}`];
      return message.msgType === 'text' ? [message.body] : [];
    });
  }
}
