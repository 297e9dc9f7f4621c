/**
 * What the sender of a live stream says to its server: one packet a message, made of its kind (one byte), its time in
 * milliseconds (four bytes, the highest first) and what the encoder has given. Headers come before what they describe, and
 * the first picture of a connection is a whole one. The server answers `ON_AIR` once it has that, and then
 * several times a second the time of the latest sound that it has got.
 */
export const PACKET = { PICTURE_HEADER: 0, WHOLE_PICTURE: 1, PICTURE: 2, SOUND_HEADER: 3, SOUND: 4 } as const;
export type PacketKind = (typeof PACKET)[keyof typeof PACKET];

export const PACKET_HEAD = 5;

export const ON_AIR = 'on air';

/** The sender closes its connection with this code when the stream is over; after any other it is awaited. */
export const STREAM_OVER = 1000;
