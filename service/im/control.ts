import { randomUUID } from 'node:crypto';
import { buffer } from 'node:stream/consumers';
import { FILE_VERSION } from '@/platform/im/common/fileFormat';
import { encrypted, newFileKey } from '@/platform/im/main/fileCipher';
import type { ServiceContext } from '../context';
import { findPerson } from '../control/person';
import type { StoredFiles } from '../mts/storedFiles';
import cameraOff from '../web/pictures/muteVideo_132.png?inline';

const NOTES = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>endobj
4 0 obj<</Length 38>>stream
BT /F 18 Tf 20 45 Td (The notes) Tj ET
endstream endobj
trailer<</Root 1 0 R>>`;

/** What clients of other kinds can send. */
export class ChatControl {
  constructor(
    private readonly context: ServiceContext,
    private readonly files: StoredFiles,
  ) {}

  /** Messages that were forwarded together: texts, pictures, files and what only phones know. `items`: others than these. */
  async sendRecord(sender: string, receiver: string, items?: object[]): Promise<void> {
    const { record } = this.context;
    const [from, to] = [findPerson(record, sender), findPerson(record, receiver)];
    const said = (description: string, more: object = {}) => ({ msgId: randomUUID(), senderId: from.id, name: from.nickname, sendTime: '2026-12-24 09:05:07', description, ...more });
    const picture = Buffer.from(cameraOff.split(',')[1]!, 'base64');
    const store = async (name: string, content: Uint8Array, isEncrypted = false) => {
      const key = newFileKey();
      const bytes = isEncrypted ? await buffer(encrypted([content] as never, key)) : content;
      const id = await this.files.add({ senderId: from.id, receiverId: to.id, isGroup: false, isEncrypted }, bytes);
      const url = `${this.context.addresses.mtsServerUrl}/files/${id}`;
      const path = `/storage/Orvane/${name}`;
      const keys = isEncrypted && { fileKey: key.filekey, iv: key.iv, version: FILE_VERSION };
      return said(name, { mtsUrl: url, fileMediaUrl: url, localMediaUrl: path, localMediaThumbnail: path, mediaSize: content.length, ...keys });
    };
    const description = items ?? [
      said('Here is what we talked about [大笑]'),
      await store('BOARD.PNG', picture),
      await store('secret.png', picture, true),
      await store('notes.pdf', Buffer.from(NOTES)),
      await store('plan.pdf', Buffer.from(NOTES), true),
      ...[0, 1, 2, 3, 4, 5, 6].map((kind) => said(JSON.stringify({ combine_type: kind }))),
    ];
    const body = JSON.stringify({ type: 'forward', content: { senderName: from.nickname, receiverName: to.nickname, description } });
    record.changes.run(() => record.changes.announce('textWritten', { senderId: from.id, receiverId: to.id, body }));
  }
}
