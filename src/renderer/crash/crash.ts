import { CRASH_PAGE } from '@/common/crash';
import { connect } from '@/platform/runtime/renderer';
import './crash.css';

/* The main window after its page has crashed. It needs next to nothing of what the page was made of. */

const element = <T extends HTMLElement>(id: string) => document.getElementById(id) as T;

const page = await connect();
const { maxObj, mirLanguage, locale, ...texts } = await page.ask(CRASH_PAGE.TEXTS);
document.documentElement.lang = locale.replace('_', '-');
document.documentElement.dir = mirLanguage ? 'rtl' : 'ltr';
document.title = texts.title;
for (const [id, text] of Object.entries(texts)) element(id).textContent = text;

// Without a report there is nothing to be said of it.
for (const id of ['messagepro', 'send']) element(id).hidden = !maxObj.path;

const form = document.querySelector('form')!;
const submit = element<HTMLInputElement>('submit');
const restart = element<HTMLInputElement>('restart');
const commit = element<HTMLButtonElement>('commit');
const leave = element<HTMLButtonElement>('leave');

/** One choice only: sending a report takes a moment, and then the application ends. */
function end(choice: typeof CRASH_PAGE.RESTART, getFile = ''): void {
  for (const control of document.querySelectorAll<HTMLButtonElement>('button, input')) control.disabled = true;
  page.send(choice, { getFile });
}

form.addEventListener('change', () => (commit.disabled = !submit.checked && !restart.checked));
form.addEventListener('submit', (event) => {
  event.preventDefault();
  end(restart.checked ? CRASH_PAGE.RESTART : CRASH_PAGE.CLOSE, submit.checked ? maxObj.path : '');
});
for (const button of [leave, element('close')]) button.addEventListener('click', () => end(CRASH_PAGE.CLOSE));
leave.ariaLabel = texts.close;
// Where the system draws a frame, it has a button of its own.
leave.hidden = page.framed;
form.hidden = false;
(maxObj.path ? submit : restart).focus();
