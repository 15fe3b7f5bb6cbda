import type { Navigation } from '../screens/navigation';

/**
 * The search loads when it is first opened. What the user types meanwhile is collected and put
 * into its field.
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
