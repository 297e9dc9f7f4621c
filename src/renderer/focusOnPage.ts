import { nextTick, onMounted, watch, type Ref } from 'vue';
import { useRoute } from 'vue-router';

const FIELD = ':is(input:not([type=checkbox], [type=radio], [type=range], [role=combobox]), textarea, [contenteditable=true]):not(:disabled)';

/** `state` of a page that nobody has asked for: it opens because something is gone, or has come back. */
export const BY_ITSELF = { isByItself: true };
export const hasOpenedByItself = () => Boolean((history.state as Partial<typeof BY_ITSELF> | null)?.isByItself);

/**
 * After each change of page whoever works without a mouse goes on at its first field, or at its heading; `autofocus` names
 * another place. What already has the focus there keeps it, and a page that opens by itself takes it from nothing else.
 */
export function useFocusOnPage(place: Readonly<Ref<HTMLElement | null>>): void {
  const route = useRoute();
  const begin = async () => {
    // Some parts of a page show themselves only once they know their size.
    await nextTick();
    const page = place.value;
    if (!page || page.contains(document.activeElement)) return;
    if (hasOpenedByItself() && document.activeElement !== document.body) return;
    const find = (selector: string) =>
      [...page.querySelectorAll<HTMLElement>(selector)].find(
        (element) => element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert]'),
      );
    const start = find('[autofocus]') ?? find(FIELD) ?? find('h1, h2');
    if (start && start.tabIndex < 0) start.tabIndex = -1;
    start?.focus({ preventScroll: true });
  };
  watch(() => route.path, begin, { flush: 'post' });
  onMounted(begin);
}
