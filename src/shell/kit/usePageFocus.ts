import { type RefObject, useEffect, useRef } from 'react';

/**
 * Moves the focus between a list and the pages that open in its place. An opened page gets it on
 * its Back button. On return it goes to the entry that opened the page, whose `data-entry` is the
 * id of the page, or to `fallbackEntry` if that entry no longer exists. `pages` lists the open
 * pages, the visible one last.
 */
export function usePageFocus(
  container: RefObject<HTMLElement | null>,
  pages: readonly string[],
  backSelector: string,
  fallbackEntry = '',
): void {
  const path = JSON.stringify(pages);
  const before = useRef(path);
  useEffect(() => {
    if (path === before.current) return;
    const left: string[] = JSON.parse(before.current);
    const depth = JSON.parse(path).length;
    before.current = path;
    const entries = [...(container.current?.querySelectorAll<HTMLElement>('[data-entry]') ?? [])];
    const find = (id = '') => entries.find(({ dataset }) => dataset.entry === id);
    const next =
      left.length > depth
        ? (find(left[depth]) ?? find(fallbackEntry))
        : container.current?.querySelector<HTMLElement>(backSelector);
    next?.focus();
  }, [path, backSelector, fallbackEntry, container]);
}
