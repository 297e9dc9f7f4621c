/** Systems read these as devices, whatever follows a dot. */
const DEVICE = /^(con|prn|aux|nul|(com|lpt)[\d¹²³])\s*(\.|$)/i;

/** Whether a name from outside can be that of one file or folder, on every system. */
export function isPlainName(name: string): boolean {
  return /^[^/\\:\0]*[^/\\:\0. ]$/.test(name) && !DEVICE.test(name);
}
