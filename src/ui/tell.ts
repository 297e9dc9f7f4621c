import type { VNode } from 'vue';
import { i18n } from '@/langs';
import { openBox } from './messageBox';
import { SAFE_ANSWER } from './safeAnswer';

interface Note {
  title?: string;
  /** "OK" unless said. */
  button?: string;
  /** Beside the title; the Escape key closes every note. */
  hasCloseControl?: boolean;
  className?: string;
  /** Nobody has asked for it just now: whoever is writing doesn't close it unread. */
  comesByItself?: boolean;
  /** It closes when nobody needs to read it any more. */
  until?: AbortSignal;
}

/** Tells something that the person has to read. Ends when it was read: true with the button, false when it was closed otherwise. */
export const tell = (
  message: string | (() => VNode),
  { title, button = i18n.t('OV_Confirm'), hasCloseControl = true, className, comesByItself, until }: Note = {},
): Promise<boolean> =>
  openBox({
    title,
    message,
    confirmButtonText: i18n.upperCase(button),
    confirmButtonClass: comesByItself ? '' : SAFE_ANSWER,
    showClose: hasCloseControl,
    customClass: className,
    until,
  });
