import type { Component } from 'vue';
import type { ChatMessage } from '../store/messageWindow';
import FileMsg from './FileMsg.vue';
import ImgMsg from './ImgMsg.vue';
import { file } from './file';
import type { MessageKind } from './kind';
import { kindOf } from './kinds';
import MergedRecordCard from './MergedRecordCard.vue';
import { picture } from './picture';
import { record } from './record';
import TextMsg from './TextMsg.vue';

/** What every view of a message is given. */
export interface MessageView {
  message: ChatMessage;
  isOwn: boolean;
  /** The sender's name. */
  sender: string;
}

/** What draws each kind. It stands apart from the kinds, because views use the store, which uses the kinds. */
const VIEWS = new Map<MessageKind, Component>([
  [picture, ImgMsg],
  [file, FileMsg],
  [record, MergedRecordCard],
]);

export const viewOf = (message: ChatMessage): Component => VIEWS.get(kindOf(message)) ?? TextMsg;
