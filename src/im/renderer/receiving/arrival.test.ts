import { expect, test } from 'vitest';
import type { ReceivedMessage } from '@/platform/im/common/types';
import { readArrival } from './arrival';

const base = {
  msgId: 'id', chatType: 'chat', sender: '2', receiver: '1', seq: 7, preseq: 0, version: 7, ts: '1000', action: '', retractMsgId: '',
  refer: '',
};
const media = {
  msgType: 'socialim-mutimedia', infoType: 'image', fileUrl: 'https://files/1', forwardUrl: 'https://files/own', filekey: 'key',
  iv: 'iv', cryptoVersion: '1', size: '5', mimeType: 'image/png', appName: 'a.png', lengthWidth: '1*1', extraInfo: '',
};
const merged = JSON.stringify({
  type: 'forward',
  content: { description: [{ mtsUrl: '1', localMediaUrl: '/a/b.png' }, { mtsUrl: '2', localMediaUrl: '/a/b.pdf' }, { description: 'x' }] },
});

const read = (message: object) => readArrival({ ...base, ...message } as ReceivedMessage, '1', (id) => `name ${id}`);

test.each<[string, object, object]>([
  ['a text', { msgType: 'text', body: 'hi' }, { msgContentType: 1, msgContent: 'hi', senderId: '2', userId: '2', seq: '7', msgDate: 1000 }],
  ['an own text from another device', { msgType: 'text', body: 'hi', sender: '1', receiver: '2' }, { userId: '2', senderId: '1' }],
  ['a text in a group', { msgType: 'text', body: 'hi', chatType: 'groupchat', sender: '5/2', receiver: '5' }, { userId: '5', senderId: '2', chatType: 2, msgSenderName: 'name 2' }],
  ['a merged record', { msgType: 'text', body: merged }, { msgContentType: 1, msgContent: merged }],
  ['an own merged record', { msgType: 'text', body: merged, sender: '1' }, { msgContentType: 3 }],
  ['a record that another client made up', { msgType: 'text', body: '{"type":"forward","content":{"description":[null]}}' }, { msgContentType: 1 }],
  ['a picture, not fetched yet', media, { msgContentType: 87, msgContent: 'failed', picForwardUrl: 'https://files/1', mediaRemark: 'a.png' }],
  ['a picture without an address', { ...media, fileUrl: '' }, { msgContent: 'fileUrl null' }],
  ['a picture that would leave its folder', { ...media, appName: '..\\a.png' }, { mediaRemark: '.._a.png' }],
  ['a program in a picture\'s place', { ...media, appName: 'a.exe' }, { msgContent: 'fileName unpass', mediaRemark: 'notsupported' }],
  ['a file', { ...media, infoType: 'file', appName: 'a.pdf' }, { msgContentType: 3, msgContent: 'https://files/1;key;iv', mtsDownloadStatus: 8 }],
  ['an own file', { ...media, infoType: 'file', sender: '1' }, { msgContent: 'https://files/own;key;iv', mtsDownloadStatus: 1 }],
  ['a voice message', { ...media, infoType: 'audio', extraInfo: '{"voiceDuration":3}' }, { msgContentType: -1 }],
  ['a meeting card', { msgType: 'custom', content: '{"type":"link","content":{"action":"x/conference"}}' }, { msgContentType: 701 }],
  ['another card', { msgType: 'custom', content: '{"type":"link"}' }, { msgContentType: 702 }],
  ['what waits for its key', { msgType: 'cipherText', content: 'secret' }, { msgContentType: 19, msgContent: '', extraData: expect.stringContaining('"secret"') }],
  ['a contact card', { msgType: 'vcard-temp' }, { msgContentType: -1 }],
])('%s', (_, message, row) => {
  expect(read(message).row).toMatchObject(row);
});
