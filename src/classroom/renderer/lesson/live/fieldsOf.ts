import { scopedLogger } from '@/framework/renderer';

const log = scopedLogger('imHandler', 'classroom');

/** What others have sent as JSON: anything may stand there, or nothing. */
export function fieldsOf(json: unknown): Record<string, unknown> {
  try {
    return Object(JSON.parse(String(json)));
  } catch {
    log.error('What was sent is no JSON');
    return {};
  }
}
