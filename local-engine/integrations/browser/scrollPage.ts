import type { Page } from 'playwright-core';
import { evaluateIsolated } from './evaluateIsolated';
import { PAGE_TIMEOUT_MS } from './readPage';

/** Scrolls like the keys of a keyboard, which a page could use for something else. */
export const scrollPage = (page: Page, key: string): Promise<null> =>
  evaluateIsolated(
    page.locator(':root'),
    (root, direction) => {
      const findScroller = (one: Element): Element | null => {
        const parent = one.parentElement;
        const isScroller = parent && !/visible|clip/.test(getComputedStyle(parent).overflowY);
        return !parent || isScroller ? parent : findScroller(parent);
      };
      const countStops = (box: Element) =>
        [...box.querySelectorAll('*')].filter(
          (one) => getComputedStyle(one).scrollSnapAlign !== 'none' && findScroller(one) === box,
        ).length;
      // On a wheel, such as one with the hours of a day, scrolling chooses an entry. It shows several at once,
      // or a single one that says little, such as the degrees of a room.
      const isWheel = (one: Element) => {
        if (!getComputedStyle(one).scrollSnapType.includes('mandatory')) return false;
        const stops = countStops(one);
        // biome-ignore lint/performance/useDomNodeTextContent: `textContent` would also count hidden text and indents
        const { length } = (one as HTMLElement).innerText;
        return one.scrollHeight / stops < one.clientHeight / 2 || length / stops < 50;
      };
      const canScroll = (one: Element) =>
        one.scrollHeight > one.clientHeight &&
        /auto|scroll/.test(getComputedStyle(one).overflowY) &&
        !isWheel(one);
      let box = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
      while (box && !canScroll(box)) box = box.parentElement;
      const target = box ?? document.scrollingElement ?? root;
      const step = target.clientHeight * 0.9;
      if (direction === 'Home') target.scrollTop = 0;
      else if (direction === 'End') target.scrollTop = target.scrollHeight;
      else target.scrollTop += direction === 'PageUp' ? -step : step;
      return null;
    },
    key,
    { timeout: PAGE_TIMEOUT_MS },
  );
