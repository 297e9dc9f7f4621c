import type { ShallowRef } from 'vue';
import { boxMarkup, wireText, wireTextOf } from './inputContent';
import './writingBox.css';

const withoutOuterBreaks = (text: string) => text.replace(/^\n|\n$/g, '');

/** What an editable box for text and emoji, of the class `writing-box`, can do. `tidy` has the last word on what is pasted. */
export function createWritingBox(box: Readonly<ShallowRef<HTMLElement | null>>, tidy = withoutOuterBreaks) {
  /** Where the text goes on while the focus is elsewhere. */
  let caret: Range | undefined;

  /** The browser itself follows only what is typed. */
  function showCaret(): void {
    const rest = getSelection()!.getRangeAt(0).cloneRange();
    rest.setEnd(box.value!, box.value!.childNodes.length);
    if (!rest.toString().trim()) box.value!.scrollTop = box.value!.scrollHeight;
  }

  function goOn(at = caret): void {
    box.value!.focus();
    if (!at) return;
    getSelection()?.removeAllRanges();
    getSelection()?.addRange(at);
  }

  /** Puts a text where the caret is. It can be undone like typing. */
  function insert(text: string): void {
    goOn();
    document.execCommand('insertHTML', false, boxMarkup(text));
    showCaret();
  }

  function paste(markup: string, plain: string): void {
    // Only there are the emoji. What a page's text is, the browser has said already.
    const text = markup.includes('chat__meme') ? wireTextOf(markup) : plain || wireTextOf(markup);
    const lines = tidy(text.replaceAll('\r\n', '\n'));
    if (lines) insert(lines);
  }

  const pasteFrom = (data: DataTransfer | null) => paste(data?.getData('text/html') ?? '', data?.getData('text/plain') ?? '');

  return {
    /** The box's text. An empty last line is there only to be seen. */
    read: () => wireText(box.value!).replace(/\n$/, ''),
    goOn,
    insert,
    paste,
    pasteFrom,

    /** The text goes on at its end: now, or once the box has the focus. */
    goToEnd(): void {
      const end = new Range();
      end.selectNodeContents(box.value!);
      end.collapse();
      // A selection takes the focus along.
      if (document.activeElement !== box.value) return void (caret = end);
      goOn(end);
      showCaret();
    },

    breakLine(): void {
      document.execCommand('insertLineBreak');
      showCaret();
    },

    drop(event: DragEvent): void {
      const at = document.caretRangeFromPoint(event.clientX, event.clientY);
      if (at && box.value!.contains(at.startContainer)) goOn(at);
      pasteFrom(event.dataTransfer);
    },

    /** The focus leaves, maybe because the box itself goes; answers where it was. */
    keepCaret(): Range | undefined {
      const selection = getSelection();
      const isHere = selection?.rangeCount && box.value?.contains(selection.anchorNode);
      return (caret = isHere ? selection.getRangeAt(0).cloneRange() : undefined);
    },
    /** The focus is back. A field that had it meanwhile has taken the caret along; a click chooses its own place after this. */
    restoreCaret(): void {
      const selection = getSelection();
      if (caret && selection?.isCollapsed) selection.collapse(caret.endContainer, caret.endOffset);
      caret = undefined;
    },
    get caret() {
      return caret;
    },
  };
}
