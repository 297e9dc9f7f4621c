/** State key: the person would lose something if the main window went now. Its page asks them first. */
export const UNSAVED_WORK = 'my.unsavedWork';

declare module '@/framework/common/stores' {
  interface StateValues {
    'my.unsavedWork': boolean;
  }
}
