/**
 * The emoji that travel inside texts: by id, from 1, each with the name that the wire protocol knows it by and the
 * character that stands for it wherever no picture can be shown.
 */
const EMOTIONS = [
  '大笑 😆', '微笑 🙂', '亲亲 😚', '抱抱 🤗', '好羡慕呀 🤩', '呲牙 😁', '好害羞 😊', '窃笑 🤭', '见钱眼开 🤑', '眨眼 😉',
  '调皮 😜', '可爱 ☺️', '热吻 😘', '好好爱你呦 😍', '嘴馋 😋', '困惑 😕', '好困呀 🥱', '睡觉去了 😴', '叹气 😮‍💨', '吃惊 😲',
  '小声点 🤫', '吐你一身 🤮', '闭嘴 🤐', '打你 👊', '我真生气了 😤', '怒骂 🤬', '抓狂 😫', '你好讨厌 😒', '愤怒 😡', '流鼻涕 🤧',
  '伤心死了 😭', '悲伤 😢', '流汗 😓', '非典 😷', '？ ❓', '思考 🤔', '转向 😵‍💫', '晕倒了 😵', '翻白眼 🙄', '再见了 👋',
  '警察 👮', '整蛊 😈', '书呆子 🤓', '小丑 🤡', '抠鼻 👃', '衰 😩', '鼓掌 👏', '努力 ✊', '男孩 👦', '女孩 👧',
  '真棒 👍', '不怎么样 👎', '猪头 🐷', '猫猫 🐱', '狗狗 🐶', '小精灵 🧚', '骷髅 💀', '玫瑰凋谢了 🥀', '玫瑰开放了 🌹', '我心碎了 💔',
  '我心永恒 ❤️', '活力四射 ⚡', '小星星 ⭐', '太阳 ☀️', '月亮 🌙', '下雨了 🌧️', '雨伞 ☂️', '吃饭 🍚', '生日快乐 🎂', '送你礼物 💝',
  '吃个西瓜 🍉', '干杯 🍻', '来杯咖啡 ☕', '吃个苹果 🍎', '时钟 ⏰', '电话 📞', '电视 📺', '电影 🎬', '邮件 📧', '音乐 🎵',
  '踢球去 ⚽', '灯泡 💡', 'OK 👌', '握手 🤝', '胜利 ✌️', '奖杯 🏆', '奖金 💰', '礼炮 🎉', '笑脸 😀', '生病 🤒',
  '破涕为笑 😂', '吐舌 😛', '脸红 😳', '恐惧 😱', '失望 😞', '无语 😑', '嘿哈 🤜', '捂脸 🤦', '奸笑 😏', '机智 😎',
  '皱眉 🙁', '耶 🙌', '鬼魂 👻', '合十 🙏', '强壮 💪', '庆祝 🥳', '礼物 🎁', '抱拳 🙇',
].map((entry, at) => {
  const [name, character] = entry.split(' ') as [string, string];
  return { id: at + 1, name: `[${name}]`, character };
});

export type Emotion = (typeof EMOTIONS)[number];

const BY_NAME = new Map(EMOTIONS.map((emotion) => [emotion.name, emotion]));
const NAMES = new RegExp(`(${EMOTIONS.map(({ name }) => `\\[${name.slice(1, -1)}\\]`).join('|')})`);

const BY_CHARACTER = new Map(EMOTIONS.map((emotion) => [emotion.character, emotion]));
/** Longer ones first. A part of a larger emoji, or one in another colour of skin, isn't ours. */
const CHARACTERS = new RegExp(
  `(?<!\\u200d)(${[...BY_CHARACTER.keys()].sort((a, b) => b.length - a.length).join('|')})\\ufe0f?(?![\\u{1f3fb}-\\u{1f3ff}\\u200d])`,
  'u',
);
const WORD_JOINER = '\u2060';

/** Offered for choosing; the others are only shown when they come. */
export const OFFERED: readonly Emotion[] = EMOTIONS.filter(({ name }) => name !== '[猪头]');

/** An emoji as it is sent; the first one for an id that there isn't. */
export const emotionCodes = (id: number): string => WORD_JOINER + (EMOTIONS[id - 1] ?? EMOTIONS[0]!).name;

export const emotionPicture = ({ id }: Pick<Emotion, 'id'>): string => `static/emotion/${id}.png`;

/** What a text is made of: plain text and emoji. A name in brackets is one also without its mark. */
export function codeToEmotion(text: string): (string | Emotion)[] {
  return text
    .replaceAll(WORD_JOINER, '')
    .split(NAMES)
    .map((part) => BY_NAME.get(part) ?? part)
    .filter(Boolean);
}

/** What is drawn of a text. People write far less; a text without end would hold up every page that shows it. */
const MOST_DRAWN = { characters: 5000, emotions: 300 };
/** A character or a name of which only the beginning is left. */
const CUT_OFF = /[\ud800-\udbff]$|\[[^\]]{0,9}$/;
const beginningOf = (text: string, characters: number) =>
  text.length > characters ? text.slice(0, characters).replace(CUT_OFF, '') : text;

/**
 * The same for reading: emoji that were typed as characters are drawn too, where they have a picture. A text that is too long
 * ends with "…".
 */
export function drawnEmotions(text: string): (string | Emotion)[] {
  const { characters, emotions } = MOST_DRAWN;
  const beginning = beginningOf(text, characters);
  const parts = codeToEmotion(beginning).flatMap((part) =>
    typeof part === 'string'
      ? part
          .split(CHARACTERS)
          .map((piece) => BY_CHARACTER.get(piece) ?? piece)
          .filter(Boolean)
      : part,
  );
  let drawn = 0;
  const end = parts.findIndex((part) => typeof part !== 'string' && ++drawn > emotions);
  if (end >= 0) return [...parts.slice(0, end), '…'];
  return beginning === text ? parts : [...parts, '…'];
}

/** Characters, more than any desktop shows. */
const LONGEST_NOTICE = 500;

/** For the desktop's notices, which have no pictures. They aren't made for a text without end, either. */
export function plainEmotions(text: string): string {
  const beginning = beginningOf(text, LONGEST_NOTICE);
  const plain = codeToEmotion(beginning).map((part) => (typeof part === 'string' ? part : part.character));
  return plain.join('') + (beginning === text ? '' : '…');
}
