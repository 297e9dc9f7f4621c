/** Bytes. Smaller files count as no picture. */
export const LEAST_PICTURE = 133;

/** Below the application's own host. */
export const PICTURES_PATH = '/-/messaging/pictures/';

/** Where a page gets a picture from that lies at the path. */
export const pictureAddress = (path: string) => PICTURES_PATH + encodeURIComponent(path);

export const pathOfPicture = (address: string) => decodeURIComponent(address.slice(PICTURES_PATH.length));
