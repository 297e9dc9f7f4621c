import type { ObjectDirective } from 'vue';

/** Where the cursor was last, in each form. */
const fields = new WeakMap<HTMLElement, HTMLElement>();

/**
 * On a form, true while it is being sent: it can't be changed then, and shows that. With the answer the cursor is back in its
 * field, unless somebody needs it elsewhere by then.
 */
export const vSending: ObjectDirective<HTMLElement, boolean | undefined> = {
  mounted(form) {
    form.addEventListener('focusin', ({ target }) => {
      if (!(target as Element).matches('[type=submit]')) fields.set(form, target as HTMLElement);
    });
  },
  updated(form, { value = false }) {
    if (form.inert === value) return;
    form.inert = value;
    const { activeElement } = document;
    const isFree = activeElement === document.body || form.closest('[role=dialog]')?.contains(activeElement);
    if (!value && isFree) fields.get(form)?.focus();
  },
};
