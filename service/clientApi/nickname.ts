/** Words by which somebody could pass for the service. */
const REFUSED_WORDS = ['administrator', 'moderator', 'official', '管理员', '官方', 'المشرف'];
const LONGEST = 20;

export function isNickname(text: string): boolean {
  return text.trim() !== '' && text.length <= LONGEST;
}

export function hasRefusedWords(text: string): boolean {
  const lower = text.toLowerCase();
  // eslint-disable-next-line no-control-regex -- control characters are what is refused
  return /[\u0000-\u001f<>]/.test(text) || REFUSED_WORDS.some((word) => lower.includes(word));
}
