/*
 * Keeps one connection handler from sign-in to sign-out and passes on what arrives through it. A
 * login builds the handler, gives it the account's details and only then logs it in. Each message
 * is announced on the event bus as a parsed notice, and one whose type and path stand in the table
 * also runs that entry's function. Signing out drops the handler, which a login still under way
 * notices.
 */
import { BUBBLE_REFRESH } from '@/common/offers/team';
import { rzpUtil } from '@/common/rzpUtil';
import { ACCOUNT } from '@/framework/common/account';
import { eventBus } from '@/framework/common/events';
import { injector } from '@/framework/common/injector';
import { scopedLogger } from '@/framework/common/logger';
import { runFacts } from '@/framework/common/runFacts';
import type { ReceivedMessage } from '@/platform/im/common/types';
import { IM, type HandlerOptions } from '@/platform/im/renderer';
import { imAccountInfo } from '../../connection/accountInfo';
import { parsePushMessage, type PushNotify } from './parser';

const log = scopedLogger('PushService', 'imsns');

const MODULE = 'Push';

interface PushApi {
  name: string;
  path: string;
  run(params: Record<string, string>): void;
}

/** Notices that go straight to a feature, by their type. */
const pushApiTable: Record<string, PushApi[]> = {
  api: [
    {
      name: 'bubbleRefresh',
      path: '/TeamService/IGroupTodo/notifyGroupTodoRefresh',
      // Nothing happens while no bubble refresher is registered with the injector.
      run: ({ groupId }) => injector.get(BUBBLE_REFRESH)?.bubbleRefresh({ groupId }),
    },
  ],
};

/** The channel on which the servers tell what has changed. */
export class PushService {
  /**
   * Set from the first login until logout; its identity tells a waiting login whether it still
   * counts.
   */
  #handler?: InstanceType<typeof IM.ModuleHandler>;

  async handleLogin(): Promise<void> {
    log.info('push handleLogin');
    const options: HandlerOptions = {
      env: 'prod',
      moduleName: MODULE,
      needEncrypt: false,
      connectionCallback: {
        onSuccess: () => log.info('imjssdk connection succeed'),
        onFail: ({ code }) => log.info('imjssdk connection failed', code),
      },
      IMLog: {
        d: (tag, text) => log.debug(tag, '------', text),
        i: (tag, text) => log.info(tag, '------', text),
        w: (tag, text) => log.warn(tag, '------', text),
        e: (tag, text) => log.error(tag, '------', text),
      },
      getRzpByCountry: (country) => rzpUtil.getAppUrlsByCountry(country).imUrl,
      singleChatCallback: { onMessage: (message) => this.#receive(message) },
    };
    // A repeated login without a logout in between uses the same handler again.
    const handler = (this.#handler ??= new IM.ModuleHandler(options));
    const { accessToken, userInfo } = injector.get(ACCOUNT)!.getAccountInfo();
    await this.setAccountInfo(userInfo.userId ?? '', accessToken);
    // Unless the person has signed out meanwhile.
    if (this.#handler === handler) handler.login({ env: 'prod' });
  }

  handleLogout(): void {
    if (!this.#handler) return;
    log.info('push handleLogout');
    this.#handler.logout();
    // Makes the comparison in a pending `handleLogin` fail, and the next login build a new
    // handler.
    this.#handler = undefined;
  }

  async setAccountInfo(userId: string, accessToken: string): Promise<void> {
    // Taken before the wait, so that the details go to the handler of this moment and not to one
    // built meanwhile for another login. Without a handler they are dropped.
    const handler = this.#handler;
    const info = await imAccountInfo(userId, accessToken);
    handler?.setAccountInfo({ ...info, module: MODULE, deviceType: 'PC', appversion: runFacts.appVersion });
  }

  #receive(message: ReceivedMessage): void {
    log.info('onMessage:', message.msgId);
    // Messages of other types become an empty notice, which is still emitted but matches no entry.
    const push: PushNotify = message.msgType === 'push' ? parsePushMessage(message) : {};
    log.info('push path:', push.path);
    eventBus.emit('receivedPushNotify', push);
    pushApiTable[push.type ?? '']?.find(({ path }) => path === push.path)?.run(push.params ?? {});
  }
}
