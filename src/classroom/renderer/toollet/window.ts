import { Allowance } from '@/platform/runtime/common/allowance';
import { connect } from '@/platform/runtime/renderer';
import { TOOLLET_CALL, TOOLLET_NOTICE } from '../../common/messages';
import type { ToolletWindowLanguage, ToolletWindowStart } from '../../common/toollets';
import type { FromTool, ToTool } from './port';

/*
 * The page of a tool's window. The tool itself runs in a frame of another host and reaches nothing of the client but
 * this page, which passes on what it may ask for, as much as the lesson's page can bear.
 */

const TOAST_TIME = 3000;
/** What is heard of a tool in one second. */
const MOST = { messages: 100, characters: 1_000_000 };

const page = await connect();
const { title, origin, language } = page.handed as unknown as ToolletWindowStart;
let texts: ToolletWindowLanguage;
const { port1: port, port2: toolPort } = new MessageChannel();
const toTool = (message: ToTool) => port.postMessage(message);

function speak(given: ToolletWindowLanguage): void {
  texts = given;
  document.documentElement.dir = given.dir;
}
speak(language);

page.on(TOOLLET_NOTICE, (notice) => {
  if (notice[0] === 'language') speak(notice[2]);
  toTool(notice);
});

const allowance = new Allowance(MOST);
let isLoud = false;

port.onmessage = ({ data }: MessageEvent<FromTool>) => {
  if (!isHeard(data)) return;
  switch (data[0]) {
    case 'toast':
      return toast(data[1]);
    case 'confirm':
      return confirm(data[1]);
    case 'close':
    case 'closing':
    case 'failed':
      return page.send(TOOLLET_CALL, [data[0]]);
    case 'post':
    case 'place':
      // Whatever the types say, a tool may send anything.
      if (data[1] && typeof data[1] === 'object') page.send(TOOLLET_CALL, data);
  }
};

function isHeard(said: FromTool): boolean {
  if (allowance.take(JSON.stringify(said).length)) return true;
  if (!isLoud) page.send(TOOLLET_CALL, ['loud']);
  isLoud = true;
  if (said[0] === 'post') toTool(['unheard', said[2]]);
  return false;
}

const elements = <Tag extends keyof HTMLElementTagNameMap>(tag: Tag, properties: object, ...children: Node[]) => {
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...children);
  return element;
};

function toast(text: string): void {
  const element = elements('p', { role: 'status', textContent: text });
  document.querySelector('[role=status]')?.remove();
  document.body.append(element);
  setTimeout(() => element.remove(), TOAST_TIME);
}

function confirm(text: string): void {
  if (document.querySelector('dialog')) return;
  const cancel = elements('button', { value: '', textContent: texts.cancel });
  const ok = elements('button', { value: 'ok', textContent: texts.ok, autofocus: true });
  const form = elements('form', { method: 'dialog' }, elements('p', { textContent: text }), cancel, ok);
  const dialog = elements('dialog', { ariaLabel: text }, form);
  dialog.addEventListener('close', () => {
    toTool(['confirmed', dialog.returnValue === 'ok']);
    dialog.remove();
  });
  document.body.append(dialog);
  dialog.showModal();
}

// The frame can go nowhere else, whatever its scripts try.
document.head.append(elements('meta', { httpEquiv: 'Content-Security-Policy', content: `frame-src ${origin}` }));
const frame = elements('iframe', { title, src: `${origin}/index.html` });
frame.sandbox.add('allow-scripts', 'allow-same-origin', 'allow-forms');
frame.addEventListener('load', () => frame.contentWindow!.postMessage(null, origin, [toolPort]), { once: true });
document.body.append(frame);
