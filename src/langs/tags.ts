/** Languages that the platform's formatters know otherwise, or not at all: those are written like their neighbour. */
const OTHERS: Record<string, string> = { sr_RS: 'sr-Latn-RS', mk_MK: 'bg-BG' };

/** What `Intl` calls a language; English follows for one that it doesn't know. */
export const formatTags = (language: string): string[] => [OTHERS[language] ?? language.replace('_', '-'), 'en-US'];
