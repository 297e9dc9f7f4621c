import { scopedLogger } from '@/framework/common/logger';
import type { Remote } from '@/framework/common/service';
import { i18n } from '@/langs';
import type { RootStore } from '@/renderer/store/root';
import type { DatabaseState, MessageDatabase } from '../common/database';
import type { MessagingFiles } from '../common/files';
import type { Transfers } from '../common/transfers';
import { IMSDK } from './connection/IMSDK';
import { IMService, type LoginParts } from './connection/IMService';
import { Mcode } from './connection/mcode';
import { messageDatabase, quietly, SignedOut } from './database';
import { GbRegist } from './gbRegist';
import { kindOf } from './messages/kinds';
import { noticeOf, type ChatNotice } from './notices';
import type { SocialNetwork } from './people';
import { Receiver } from './receiving/receiver';
import type { Session } from './session';
import type { ImsnsStore } from './store';
import { shownMessage } from './store/messageWindow';

const log = scopedLogger('renderer/index', 'imsns');

export interface MessagingParts
  extends Pick<LoginParts, 'accessToken' | 'refreshToken' | 'signedInElsewhere' | 'networkBroken'> {
  root: RootStore;
  store: ImsnsStore;
  social: SocialNetwork;
  database: Remote<MessageDatabase>;
  files: Remote<MessagingFiles>;
  transfers: Remote<Transfers>;
  /** Shows the first page of a signed-in person. */
  openFirstPage(): void;
  /** Tells something that the person has to read. */
  tell(text: string): void;
  /** Tells something that the person has to read, and asks whether to try again. */
  askForRetry(text: string, until: AbortSignal): Promise<boolean>;
  /** Signs the person out. */
  leave(): void;
  /** Nobody is told any more once the session is over. */
  notify(notice: ChatNotice, over: AbortSignal): void;
  /** Whether the window is on the screen, maybe behind others. */
  isShown(): boolean;
  /** Whether the person works in it. */
  isInFront(): boolean;
}

/** What ends with one signing in. */
interface Running {
  over: AbortController;
  sdk?: IMSDK;
  imService?: IMService;
  mcode?: Mcode;
  receiver?: Receiver;
}

/** The life of messaging in the main window: everything between a sign-in and the sign-out belongs to one session. */
export class Messaging {
  readonly gbRegist: GbRegist;
  #running?: Running;
  #isStarting = false;

  constructor(private readonly parts: MessagingParts) {
    this.gbRegist = new GbRegist(parts.store);
  }

  /** Opens the person's database, then signs in to the social network and to the message server. */
  async signIn(): Promise<void> {
    if (this.#isStarting) {
      log.info('skip duplicate orvane-login');
      return;
    }
    log.info('start IMSNSInit');
    this.#end();
    const running: Running = { over: new AbortController() };
    this.#running = running;
    this.#isStarting = true;
    try {
      await this.#open(running);
      log.info('IMSNSInit finish');
    } catch (error) {
      if (running.over.signal.aborted) return;
      log.error('Messaging could not start:', error);
      const again = await this.parts.askForRetry(i18n.t('IM_MODULE.OV_History_Not_Opened'), running.over.signal);
      if (running.over.signal.aborted) return;
      this.#isStarting = false;
      // Without the database there is nothing to show.
      if (again) await this.signIn();
      else this.parts.leave();
    } finally {
      if (this.#running === running) this.#isStarting = false;
    }
  }

  signOut(): void {
    this.parts.social.logout();
    this.#end();
    this.parts.database.close().catch((error: unknown) => log.error('The message database could not be closed:', error));
  }

  get isOffline(): boolean {
    return this.parts.store.isOffline;
  }

  /** Tries the message server again, for a person who doesn't want to wait. */
  async reconnect(): Promise<void> {
    await this.#running?.imService?.connect();
  }

  /** Both connections need the newest access token when they break: the old one may have expired. */
  async setAccessToken(accessToken: string): Promise<void> {
    if (!accessToken || !this.#running) return;
    await Promise.all([this.#running.imService?.setAccountInfo(accessToken), this.parts.social.setAccessToken(accessToken)]);
  }

  /** The access code to files; empty where there is none to be had. */
  async getMCode(): Promise<string> {
    return (await this.#running?.mcode?.getMCode()) ?? '';
  }

  #end(): void {
    const running = this.#running;
    this.#running = undefined;
    this.#isStarting = false;
    running?.over.abort(new SignedOut());
    running?.receiver?.receiveQueue.clear();
    running?.sdk?.logout();
    running?.mcode?.end();
    this.parts.store.end();
  }

  async #open(running: Running): Promise<void> {
    const { files, openFirstPage, root, social, store } = this.parts;
    const over = running.over.signal;
    const userId = String(root.userInfo.userId);
    const database = messageDatabase(this.parts.database, () => over.throwIfAborted());
    this.#tellState(await database.init(userId));
    files.createFolders().catch((error: unknown) => log.error('The folders for files could not be made:', error));

    openFirstPage();
    const session = this.#connect(running, { userId, database, social, over });
    await store.begin(session);
    await social.showStored();
    void social.login();
    await running.imService?.init();
  }

  #connect(running: Running, { userId, database, social, over }: Pick<Session, 'userId' | 'database' | 'social' | 'over'>): Session {
    const { files, isInFront, isShown, notify, root, store, transfers } = this.parts;
    const during = (work: () => Promise<unknown>) => void (over.aborted || quietly(work()));
    const mcode = new Mcode(() => sdk.getMCode());
    const sdk: IMSDK = new IMSDK({
      userId,
      root,
      database,
      connection: {
        onSuccess() {
          mcode.connected();
          during(() => imService.connected());
        },
        onFail: (failure) => imService.failed(failure),
      },
      accept: (message) => receiver.accept(message),
      missed: (upTo) => receiver.expectMissed(upTo),
      caughtUp: (version) => during(() => receiver.begin(version)),
      asked: (errand, messageId) => store.serverAsked(errand, messageId),
      acknowledged: (answer) => during(() => store.ackMsg(answer)),
      recalled: (answer) => during(() => store.recallAck(answer)),
      recallTimes: (seconds) => store.setRecallTimes(seconds),
      mCode: (code) => mcode.onMCodeCallback(code),
    });
    const getMCode = () => mcode.getMCode();
    const session: Session = { userId, database, social, over, im: sdk, files, transfers, getMCode };
    const receiver = new Receiver({
      session,
      store,
      arrived(arrivals) {
        const notice = noticeOf(arrivals, store, isShown(), isInFront());
        if (notice) notify(notice, over);
        for (const arrival of arrivals) {
          during(() => store.tipArrival(arrival));
          const message = shownMessage(arrival.row);
          kindOf(message).fetch?.(message, store);
          const { conversationId, isMentioning } = arrival;
          if (isMentioning && conversationId !== store.currentChatId) during(() => store.insertAtArr(conversationId));
        }
      },
      meetingInvitation: (message) => this.gbRegist.sendMeetingMsg(message),
    });
    const imService = new IMService({ ...this.parts, userId, sdk, database, over, lastVersion: () => receiver.lastVersion() });
    Object.assign(running, { sdk, imService, mcode, receiver });
    return session;
  }

  #tellState({ stored, putAside }: DatabaseState): void {
    const { tell } = this.parts;
    if (!stored) tell(i18n.t('IM_MODULE.OV_History_Not_Stored'));
    if (putAside.length) tell(i18n.t('IM_MODULE.OV_History_Put_Aside', [putAside.join(', ')]));
  }
}
