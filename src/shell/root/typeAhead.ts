import type { Navigation } from '../screens/navigation';

/**
 * Collects what the user types while the code of the search is still loading, and puts it into
 * the search field.
 */
export function typeAhead(navigation: Navigation): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    const { overlay, searchText } = navigation.get();
    const { key, metaKey, ctrlKey } = event;
    if (overlay !== 'search' || metaKey || ctrlKey) return;
    if (document.querySelector('dialog[open]')) return;
    event.preventDefault();
    event.stopPropagation();
    if (key === 'Escape') navigation.close();
    else if (key === 'Backspace') navigation.openSearch(searchText.slice(0, -1));
    else if (key.length === 1) navigation.openSearch(searchText + key);
  };
  window.addEventListener('keydown', onKeyDown, true);
  return () => window.removeEventListener('keydown', onKeyDown, true);
}
