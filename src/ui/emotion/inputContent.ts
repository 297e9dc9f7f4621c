import { codeToEmotion, emotionCodes, emotionPicture } from '@/common/emotion';
import { keptApart } from '@/langs/placeholders';

const BLOCKS = 'ADDRESS ARTICLE BLOCKQUOTE DIV DL DT DD FOOTER H1 H2 H3 H4 H5 H6 HEADER LI OL P PRE SECTION TABLE TR UL';
const isBlock = new Set(BLOCKS.split(' '));
const isUnseen = new Set(['SCRIPT', 'STYLE', 'TEMPLATE', 'TITLE']);

/** A mention in the box: its text, and in this attribute the id of who is mentioned. */
const MENTION = 'data-at-embedded';
/** Stands for a mention among the lines around it. */
const MARK = '\ufffc';

/** What stands in a box or a copied piece of a page: lines, the codes of emoji, and marks for its mentions. */
function linesOf(content: Node): { text: string; mentions: { id: string; name: string }[] } {
  const mentions: { id: string; name: string }[] = [];
  let text = '';
  const beginLine = () => {
    if (text && !text.endsWith('\n')) text += '\n';
  };
  /** A block that ends begins a line only if something follows. */
  let isEnded = false;
  const write = (more: string) => {
    if (isEnded) beginLine();
    isEnded = false;
    text += more;
  };
  const plain = (written: string) => written.replaceAll('\u00a0', ' ').replaceAll(MARK, '');
  const visit = (node: Node): void => {
    if (node instanceof Text) {
      if (node.data) write(plain(node.data));
    } else if (node instanceof Element && !isUnseen.has(node.nodeName)) {
      const id = node.getAttribute(MENTION);
      if (id !== null) {
        mentions.push({ id, name: plain(node.textContent) });
        return write(MARK);
      }
      if (node.nodeName === 'BR') return write('\n');
      // One that shows nothing parts words only while they are written.
      if (node.matches('img[src]')) return write(node.matches('.chat__meme') ? emotionCodes(Number(node.getAttribute('data-index'))) : ' ');
      if (node.matches('td + td, th + td, th + th')) write('\t');
      if (isBlock.has(node.nodeName)) isEnded = true;
      node.childNodes.forEach(visit);
      if (isBlock.has(node.nodeName)) isEnded = true;
    }
  };
  content.childNodes.forEach(visit);
  return { text, mentions };
}

/** The text of a box or a copied piece of a page, as it is sent. */
export function wireText(content: Node): string {
  const { text, mentions } = linesOf(content);
  const names = mentions.map(({ name }) => name);
  const words = codeToEmotion(text).filter((part) => typeof part === 'string');
  const shown = keptApart(names, words.join(''));
  return shown.mark + text.replaceAll(MARK, () => shown.names.shift()!);
}

/** The ids of those whom the box mentions. */
export const mentionedIn = (box: Element): string[] =>
  Array.from(box.querySelectorAll(`[${MENTION}]`), (mention) => mention.getAttribute(MENTION)!);

/** Somebody in the box, who is written and deleted as a whole, and doesn't turn the text around. */
export function mentionMarkup(id: string, text: string): string {
  const mention = document.createElement('span');
  mention.setAttribute(MENTION, id);
  mention.contentEditable = 'false';
  mention.dir = 'auto';
  mention.textContent = text;
  return mention.outerHTML;
}

/** Copied or stored markup, read without ever being part of the page. */
export const wireTextOf = (markup: string): string => wireText(parse(markup));

const parse = (markup: string): HTMLElement => new DOMParser().parseFromString(markup, 'text/html').body;

/** What was written in the box before, as the box shows it: text, emoji and mentions. */
export function restoredMarkup(stored: string): string {
  const { text, mentions } = linesOf(parse(stored));
  const markup = mentions.map(({ id, name }) => mentionMarkup(id, name));
  return boxMarkup(text).replaceAll(MARK, () => markup.shift()!);
}

/** The markup that shows a text in the box: nothing but text and emoji. */
export function boxMarkup(text: string): string {
  const holder = document.createElement('div');
  for (const part of codeToEmotion(text)) {
    if (typeof part === 'string') {
      holder.append(part);
      continue;
    }
    const picture = new Image();
    picture.className = 'chat__meme';
    picture.dataset.index = String(part.id);
    picture.alt = part.character;
    picture.setAttribute('src', emotionPicture(part));
    holder.append(picture);
  }
  return holder.innerHTML;
}
