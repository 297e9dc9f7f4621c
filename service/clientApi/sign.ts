/**
 * The text that a client gets once for its language and country and sends with its requests. Anybody may have one, so
 * it needs no key; clients hold it for as long as they run, and it outlives the service.
 */
export interface Sign {
  locale: string;
  country: string;
}

export function writeSign({ locale, country }: Sign): string {
  return Buffer.from(`${country} ${locale}`).toString('base64url');
}

export function readSign(text: string): Sign | undefined {
  const [, country, locale] = /^([A-Z]{2}) (\S+)$/.exec(Buffer.from(text, 'base64url').toString()) ?? [];
  return country && locale ? { country, locale } : undefined;
}
