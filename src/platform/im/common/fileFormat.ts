/** How files are encrypted: AES-GCM with a key of their own, the tag behind the content. Sizes are bytes. */
export const FILE_VERSION = '1';
export const KEY_SIZE = 32;
export const IV_SIZE = 12;
export const TAG_SIZE = 16;

/** Both Base64. They travel in the message that the file belongs to. */
export interface FileKey {
  filekey: string;
  iv: string;
}
