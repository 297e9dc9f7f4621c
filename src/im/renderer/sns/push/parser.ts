import { scopedLogger } from '@/framework/common/logger';

const log = scopedLogger('push/parser', 'imsns');

const NOTICE = 10;

/** A notice of the push channel, made of its address: "type:/path?params". An empty record if it could not be read. */
export interface PushNotify {
  type?: string;
  path?: string;
  /** `msgContent` is JSON: social-network notices by their names. */
  params?: Record<string, string>;
}

export function parsePushMessage({ contentType, content }: { contentType: number; content: string }): PushNotify {
  if (contentType !== NOTICE) return {};
  try {
    const bytes = Uint8Array.from(atob(content), (character) => character.charCodeAt(0));
    const { uri } = JSON.parse(new TextDecoder().decode(bytes)) as { uri: string };
    const [, type, path, query] = /^(.*?):\/([^?]*)\??(.*)$/s.exec(uri)!;
    return { type, path, params: Object.fromEntries(new URLSearchParams(query)) };
  } catch (error) {
    log.error('invalid json content', (error as Error).name);
    return {};
  }
}
