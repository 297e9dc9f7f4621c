import type { Directive } from 'vue';
import './directives.css';

/** The space that dialogs leave free: the discussion beside them, bars above and below, and a margin. */
const BESIDE = 320 + 10;
const ABOVE_AND_BELOW = 93 + 33 + 10;
/** What always stays in sight of a dialog. */
const SEEN = { width: 400, height: 300 };

const within = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high));

function startDrag(press: PointerEvent): void {
  const pressed = press.target as Element;
  const header = pressed.closest<HTMLElement>('.el-dialog__header');
  const dialog = pressed.closest<HTMLElement>('.el-dialog');
  if (!header || !dialog || pressed.closest('button')) return;
  const { left, top } = dialog.getBoundingClientRect();
  const right = Math.max(0, innerWidth - BESIDE - left - SEEN.width);
  const down = Math.max(0, innerHeight - ABOVE_AND_BELOW - top - SEEN.height);
  const drag = ({ clientX, clientY }: PointerEvent) => {
    const x = left + within(clientX - press.clientX, -left, right);
    const y = top + within(clientY - press.clientY, -top, down);
    Object.assign(dialog.style, { position: 'fixed', margin: '0', left: `${x}px`, top: `${y}px`, right: 'auto' });
  };
  header.setPointerCapture(press.pointerId);
  header.addEventListener('pointermove', drag);
  header.addEventListener('lostpointercapture', () => header.removeEventListener('pointermove', drag), { once: true });
}

/** On an element around dialogs: people drag these by their headers. */
export const vDialogDrag: Directive<HTMLElement> = {
  mounted(element) {
    element.classList.add('dialog-drag');
    element.addEventListener('pointerdown', startDrag);
  },
};

function choosePicture(picture: HTMLImageElement, { value }: { value?: string }): void {
  picture.src = value ? encodeURI(value) : (picture.dataset.src ?? '');
}

/** Shows the picture at an address, or the one of `data-src` where there is none. No page has one yet. */
export const vImgValidate: Directive<HTMLImageElement, string | undefined> = {
  mounted: choosePicture,
  updated: choosePicture,
};

/** On the next page of a dialog: whoever works without a mouse goes on there. */
export const vNextPage: Directive<HTMLElement> = {
  mounted(page) {
    page.tabIndex = -1;
    page.focus({ preventScroll: true });
  },
};
