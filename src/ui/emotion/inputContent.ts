import { codeToEmotion, emotionCodes, emotionPicture } from '@/common/emotion';

const BLOCKS = 'ADDRESS ARTICLE BLOCKQUOTE DIV DL DT DD FOOTER H1 H2 H3 H4 H5 H6 HEADER LI OL P PRE SECTION TABLE TR UL';
const isBlock = new Set(BLOCKS.split(' '));
const isUnseen = new Set(['SCRIPT', 'STYLE', 'TEMPLATE', 'TITLE']);

/** The text of what stands in a box or a copied piece of a page: lines, and the codes of emoji. */
export function wireText(content: Node): string {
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
  const visit = (node: Node): void => {
    if (node instanceof Text) {
      if (node.data) write(node.data.replaceAll('\u00a0', ' '));
    } else if (node instanceof Element && !isUnseen.has(node.nodeName)) {
      if (node.nodeName === 'BR') return write('\n');
      if (node.nodeName === 'IMG') return write(node.matches('.chat__meme') ? emotionCodes(Number(node.getAttribute('data-index'))) : ' ');
      if (node.matches('td + td, th + td, th + th')) write('\t');
      if (isBlock.has(node.nodeName)) isEnded = true;
      node.childNodes.forEach(visit);
      if (isBlock.has(node.nodeName)) isEnded = true;
    }
  };
  content.childNodes.forEach(visit);
  return text;
}

/** A mention in the box: its text, and in this attribute the id of who is mentioned. */
const MENTION = 'data-at-embedded';

/** The ids of those whom the box mentions. */
export const mentionedIn = (box: Element): string[] =>
  Array.from(box.querySelectorAll(`[${MENTION}]`), (mention) => mention.getAttribute(MENTION)!);

/** Somebody in the box, who is written and deleted as a whole. */
export function mentionMarkup(id: string, text: string): string {
  const mention = document.createElement('span');
  mention.setAttribute(MENTION, id);
  mention.contentEditable = 'false';
  mention.textContent = text;
  return mention.outerHTML;
}

/** Copied or stored markup, read without ever being part of the page. */
export const wireTextOf = (markup: string): string => wireText(parse(markup));

const parse = (markup: string): HTMLElement => new DOMParser().parseFromString(markup, 'text/html').body;

/** Stands for a mention while the text around it is read. */
const MARK = '\ufffc';

/** What was written in the box before, as the box shows it: text, emoji and mentions. */
export function restoredMarkup(stored: string): string {
  const content = parse(stored.replaceAll(MARK, ''));
  const mentions = Array.from(content.querySelectorAll(`[${MENTION}]`), (mention) => {
    const markup = mentionMarkup(mention.getAttribute(MENTION)!, mention.textContent);
    mention.replaceWith(MARK);
    return markup;
  });
  return boxMarkup(wireText(content)).replaceAll(MARK, () => mentions.shift() ?? '');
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
