import { scopedLogger } from '@/framework/renderer';
import type { ImSendResult, LiveCastCalls } from '@/platform/media/renderer/liveCast';
import { LiveCastActions } from './liveCastActions';
import type { LiveWay } from './livecastRTCUtils';

const log = scopedLogger('livecastRTCUtils', 'classroom');

const SENT = 1;

/** What people in a lesson send each other. */
export function messageCalls({ current, ask, heard }: LiveWay) {
  async function send(
    name: string,
    action: 'SEND_MSG' | 'SEND_CUSTOM_MSG',
    call: (cast: LiveCastCalls, done: (sent: ImSendResult) => void) => void,
  ): Promise<ImSendResult> {
    log.info(`Start to ${name}, action: ${LiveCastActions[action]}`);
    const answer = await new Promise<ImSendResult>((resolve) => call(current(), resolve));
    const { result, msgId } = answer;
    if (result === SENT) log.info(`Succeed to ${name}, msgId:${msgId}`);
    else log.error(`Failed to ${name}, result:${result}, msgId: ${msgId}.`);
    return answer;
  }

  return {
    getMsgUUID: () => current().getMsgUUID(),
    sendMsg: (id: string, targetId: string, content: string) =>
      send('sendMsg', 'SEND_MSG', (cast, done) => cast.sendImMsg({ id, targetId, content }, done)),
    sendCustomMsg: (targetId: string, message: object) =>
      send('sendCustomMsg', 'SEND_CUSTOM_MSG', (cast, done) =>
        cast.sendImCustomMsg({ targetId, content: JSON.stringify(message) }, done),
      ),
    sendAppDataReq: (request: Parameters<LiveCastCalls['sendAppDataReq']>[0]) =>
      ask('sendAppDataReq', 'APP_DATA_REQ', (cast, done) => cast.sendAppDataReq(request, done)),
    onAppDataNotify: heard('onAppDataNotify', 'ON_APP_DATA_NOTIFY'),
    onImTextMessage: heard('onImTextMessage', 'ON_IM_TEXT_MESSAGE'),
    onCustomMessage: heard('onImCustomMessage', 'ON_CUSTOM_MESSAGE'),
  };
}
