import { runtime } from '@/platform/runtime/renderer';
import { IMAGE_VIEWER_MAIN_EVENTS, IMAGE_VIEWER_RELAYS } from '../../common/imageViewer';
import { pictureAddress } from '../../common/pictures';
import { quietly } from '../database';
import type { ChatMessage, ImsnsStore } from '../store';
import { addressesOf, isPicture } from '../messages/pictureLook';

/** What the viewer shows now, by message id. */
let shown = new Map<string, ChatMessage>();

/** Opens the viewer with the pictures of a chat, at one of them. */
export function openPictures(messages: readonly ChatMessage[], first: ChatMessage): void {
  const pictures = messages.filter(isPicture);
  shown = new Map(pictures.map((message) => [message.msg_id!, message]));
  const imgList = pictures.map((message) => ({ msgId: message.msg_id!, imgUrl: '', smallUrl: addressesOf(message)[0] ?? '' }));
  const { width, height } = screen;
  runtime.send(IMAGE_VIEWER_MAIN_EVENTS.OPEN, { width, height, imgList, imgMsgIndex: Math.max(0, pictures.indexOf(first)) });
}

/** Gives the viewer the pictures that it asks for. */
export function servePictures(store: Pick<ImsnsStore, 'fullPicture'>): void {
  const serve = async (msgId: string) => {
    const message = shown.get(msgId);
    let path: string | undefined;
    try {
      path = message && (await store.fullPicture(message));
    } finally {
      // The viewer waits for it, also where the picture was taken back meanwhile.
      runtime.send(IMAGE_VIEWER_RELAYS.PICTURE, msgId, path ? pictureAddress(path) : '');
    }
  };
  runtime.on(IMAGE_VIEWER_RELAYS.PICTURE_WANTED, (msgId) => void quietly(serve(msgId)));
}
