/** Words by which somebody could pass for the service. */
const REFUSED_WORDS = ['administrator', 'moderator', 'official', '管理员', '官方', 'المشرف'];
const LONGEST = 20;

export function isNickname(text: string): boolean {
  return text.trim() !== '' && text.length <= LONGEST;
}

// eslint-disable-next-line no-control-regex -- control characters are what is refused
export const hasRefusedCharacters = (text: string) => /[\u0000-\u001f<>]/.test(text);

export const saysRefusedWords = (text: string) => REFUSED_WORDS.some((word) => text.toLowerCase().includes(word));

/** For names, which are written in one line. */
export const hasRefusedWords = (text: string) => hasRefusedCharacters(text) || saysRefusedWords(text);
