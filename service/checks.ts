/** Ends a request with an error in place of an answer. */
export class WrongRequest extends Error {}

const LARGEST_LIST = 1000;

export function text(value: unknown, longest = 200): string {
  if (typeof value !== 'string' || !value || value.length > longest)
    throw new WrongRequest('A text is missing or too long');
  return value;
}

export function number(value: unknown): number {
  if (!Number.isSafeInteger(value)) throw new WrongRequest('A number is missing');
  return value as number;
}

/** 1 means yes. */
export const flag = (value: unknown): 0 | 1 => (Number(value) === 1 ? 1 : 0);

export function list(value: unknown): unknown[] {
  if (!Array.isArray(value) || value.length > LARGEST_LIST) throw new WrongRequest('A list is missing or too long');
  return value;
}

/** Other names belong to web sites that let them lead to this computer, to talk to the service as if they were its pages. */
export const isOurHost = (host = ''): boolean => /^(127\.0\.0\.1|localhost)(:\d+)?$/.test(host);

/** What somebody has sent as JSON: anything may stand there, or nothing. */
export function fieldsOf(json = ''): Record<string, unknown> {
  try {
    return Object(JSON.parse(json));
  } catch {
    return {};
  }
}

export const texts = (values: unknown): string[] => list(values).map((value) => text(value));
