import {
  SNSAudioMessage,
  SNSCipherMessage,
  SNSCustomMessage,
  SNSFileMessage,
  SNSImageMessage,
  SNSRetractMessage,
  SNSTextMessage,
  SNSVideoMessage,
} from './messages';
import { ModuleHandler } from './moduleHandler';

export { connectIm } from './moduleHandler';
export type { HandlerOptions } from './options';
export type { Errand } from './outbox';
export type { MediaRecord, SendableMessage } from './messages';

/** The IM client module. */
export const IM = {
  ModuleHandler,
  SNSAudioMessage,
  SNSCipherMessage,
  SNSCustomMessage,
  SNSFileMessage,
  SNSImageMessage,
  SNSRetractMessage,
  SNSTextMessage,
  SNSVideoMessage,
};
