/** The form in which players take live streams: a head, then one tag for each packet. */

const TAG = { SOUND: 8, PICTURE: 9 };
const TAG_HEAD = 11;

/** With sound and pictures. */
export const FLV_HEAD = Buffer.from('464c56010500000009' + '00000000', 'hex');

function tag(type: number, time: number, ...parts: Uint8Array[]): Buffer {
  const data = Buffer.concat(parts);
  const made = Buffer.alloc(TAG_HEAD + data.length + 4);
  made.writeUInt8(type, 0);
  made.writeUIntBE(data.length, 1, 3);
  made.writeUIntBE(time & 0xffffff, 4, 3);
  made.writeUInt8((time >>> 24) & 0xff, 7);
  data.copy(made, TAG_HEAD);
  made.writeUInt32BE(TAG_HEAD + data.length, TAG_HEAD + data.length);
  return made;
}

const H264_HEADER = Buffer.from([0x17, 0, 0, 0, 0]);
const H264_WHOLE = Buffer.from([0x17, 1, 0, 0, 0]);
const H264_OTHER = Buffer.from([0x27, 1, 0, 0, 0]);
/** With the codec's name in the place of a number: an extension that the client's player knows. */
const OPUS_HEADER = Buffer.from('\x90Opus', 'latin1');
const OPUS = Buffer.from('\x91Opus', 'latin1');

export const pictureHeader = (time: number, data: Uint8Array) => tag(TAG.PICTURE, time, H264_HEADER, data);
export const picture = (time: number, data: Uint8Array, isWhole: boolean) =>
  tag(TAG.PICTURE, time, isWhole ? H264_WHOLE : H264_OTHER, data);
export const soundHeader = (time: number, data: Uint8Array) => tag(TAG.SOUND, time, OPUS_HEADER, data);
export const sound = (time: number, data: Uint8Array) => tag(TAG.SOUND, time, OPUS, data);
