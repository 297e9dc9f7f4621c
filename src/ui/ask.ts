import { i18n } from '@/langs';
import { openBox } from './messageBox';
import { SAFE_ANSWER } from './safeAnswer';

interface Question {
  title?: string;
  text: string;
  /** What the buttons do, in a word each: "Delete" says more than "OK". */
  yes?: string;
  no?: string;
  isDangerous?: boolean;
  /** The answer that loses nothing. */
  safe?: 'yes' | 'no';
  /** Closing it would do harm: the Escape key leaves it open. */
  needsAnswer?: boolean;
  /** It closes, unanswered, when it has lost its sense. */
  until?: AbortSignal;
}

/** Asks before something is done that can't be taken back. True to go on. */
export const ask = ({
  title,
  text,
  yes = i18n.t('OV_Confirm'),
  no = i18n.t('OV_Protocol_Cancel'),
  isDangerous,
  safe = 'no',
  needsAnswer,
  until,
}: Question): Promise<boolean> =>
  openBox({
    title,
    message: text,
    confirmButtonText: i18n.upperCase(yes),
    confirmButtonType: isDangerous ? 'danger' : 'primary',
    confirmButtonClass: safe === 'yes' ? SAFE_ANSWER : '',
    cancelButtonText: i18n.upperCase(no),
    cancelButtonClass: safe === 'no' ? SAFE_ANSWER : '',
    showCancelButton: true,
    needsAnswer,
    until,
  });
