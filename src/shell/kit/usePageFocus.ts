import { type RefObject, useEffect, useRef } from 'react';

/**
 * The keyboard goes with the pages that a list opens in its own place: to the way back of each, and
 * then to the entry that has opened it, whose `data-entry` is the id of the page. `pages` names those
 * that are open, the last one on the screen. The `usual` entry stands in for one that has gone.
 */
export function usePageFocus(
  place: RefObject<HTMLElement | null>,
  pages: readonly string[],
  back: string,
  usual = '',
): void {
  const path = JSON.stringify(pages);
  const before = useRef(path);
  useEffect(() => {
    if (path === before.current) return;
    const left: string[] = JSON.parse(before.current);
    const depth = JSON.parse(path).length;
    before.current = path;
    const entries = [...(place.current?.querySelectorAll<HTMLElement>('[data-entry]') ?? [])];
    const find = (id = '') => entries.find(({ dataset }) => dataset.entry === id);
    const next =
      left.length > depth
        ? (find(left[depth]) ?? find(usual))
        : place.current?.querySelector<HTMLElement>(back);
    next?.focus();
  }, [path, back, usual, place]);
}
