import { SystemLanguage } from './systemLanguage';

/** The application's settings, as far as the language needs them. `set` keeps the value over a restart. */
export interface LanguageSettings {
  get(path: 'my.locale' | 'my.LanguageType'): unknown;
  set(path: 'my.locale', code: string): void;
}

/**
 * The language that the application starts in. At the first start it is
 * taken from the preset `my.LanguageType` or the system, and stored; the
 * windows find it in their settings.
 */
export function settleStartLanguage({ get, set }: LanguageSettings): string {
  const stored = text(get('my.locale'));
  if (stored) return stored;
  const code = text(get('my.LanguageType')) || SystemLanguage.Language;
  set('my.locale', code);
  return code;
}

const text = (value: unknown) => (typeof value === 'string' ? value : '');
