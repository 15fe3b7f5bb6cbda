// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { createThreadFind, cycleIndex } from './createThreadFind';

/**
 * The query "tea" stands once in m0, twice in m1, never in m2 and once in m3. In m4 the text
 * without its marks reads "tea", but the drawn message splits it into "te" and "<b>a</b>", so the
 * estimate is 5 and the true count 4.
 */
const texts = ['tea at one', 'tea and *tea*', 'milk', 'iced [tea](https://tea.example)', 'te**a**'];
const messages = texts.map((text, at) => makeMessage(`m${at}`, at, { text }));

afterEach(() => document.body.replaceChildren());

/** Renders some messages the way the chat does. */
function draw(from: number, to: number): void {
  const list = document.createElement('div');
  list.className = 'message-list';
  for (const { id, text } of messages.slice(from, to)) {
    const words = text
      .replace(/\*+(.+?)\*+/g, '<b>$1</b>')
      .replace(/\[(.+?)\]\(.+?\)/g, '<a>$1</a>');
    list.innerHTML += `<article id="message-${id}"><div class="message-content">${words}</div></article>`;
  }
  document.body.replaceChildren(list);
}

function openFind() {
  const scrolledTo = vi.fn();
  // Replaces the method for the whole page and records the article around the element, because the
  // code scrolls the parent of the matched text, which may be a bold or link element.
  HTMLElement.prototype.scrollIntoView = function scrollIntoView() {
    scrolledTo(this.closest('article')?.id);
  };
  const reveal = vi.fn();
  const find = createThreadFind(reveal);
  return { find, reveal, scrolledTo };
}

it('counts matches in messages that are not on the page, and reveals them', () => {
  const { find, reveal, scrolledTo } = openFind();
  // Only m2 and m3 are drawn, so m0, m1 and m4 are estimated: 1 + 2 + 1, plus the one drawn match
  // in m3. The first match has no range yet, hence a reveal without scrolling.
  draw(2, 4);
  find.search('TEA', messages);
  // The estimate is one too high: "te**a**" reads as "tea", and only the rendered message shows
  // that this is no match.
  expect(find.state.get()).toEqual({ index: 0, count: 5 });
  expect(reveal).toHaveBeenLastCalledWith('m0');
  expect(scrolledTo).not.toHaveBeenCalled();

  draw(0, 2);
  find.search('TEA', messages);
  expect(scrolledTo).toHaveBeenLastCalledWith('message-m0');

  // Steps back from index 0 to 4, the supposed match in m4. Once m4 is drawn that match is gone,
  // and the search falls back to the one before it, in m3.
  find.step(-1);
  expect(reveal).toHaveBeenLastCalledWith('m4');
  draw(3, 5);
  find.search('TEA', messages);
  expect(find.state.get()).toEqual({ index: 3, count: 4 });
  expect(scrolledTo).toHaveBeenLastCalledWith('message-m3');

  find.step(1);
  expect(find.state.get().index).toBe(0);
});

it('stays at its match when more messages are loaded', () => {
  const { find, scrolledTo } = openFind();
  draw(3, 4);
  find.search('tea', messages.slice(3, 4));
  expect(scrolledTo).toHaveBeenCalledTimes(1);
  // Three matches now precede the current one, so its index moves from 0 to 3. It is the same
  // match and already had a range, so the page does not scroll again.
  find.search('tea', messages.slice(0, 4));
  expect(find.state.get()).toEqual({ index: 3, count: 4 });
  expect(scrolledTo).toHaveBeenCalledTimes(1);
});

it('keeps the position among the matches when the search text changes, if possible', () => {
  const { find } = openFind();
  draw(0, 5);
  find.search('te', messages);
  // "te" has five matches, m4 included. Two steps lead to index 2, which still exists among the
  // four matches of "tea" but not with the single "milk", where the index returns to 0.
  find.step(1);
  find.step(1);
  find.search('tea', messages);
  expect(find.state.get()).toEqual({ index: 2, count: 4 });
  find.search('milk', messages);
  expect(find.state.get()).toEqual({ index: 0, count: 1 });
  find.search(' ', messages);
  expect(find.state.get()).toEqual({ index: -1, count: 0 });
});

it.each([
  [-1, 5, 1, 0],
  [-1, 5, -1, 4],
  [4, 5, 1, 0],
  [0, 5, -1, 4],
  [2, 5, 1, 3],
  [0, 0, 1, -1],
] as const)('moves from match %i of %i by %i to match %i', (index, length, step, expected) => {
  // With no match selected, a step forward starts from -1 and gives (-1 + 1 + 5) % 5 = 0, while a
  // step back starts from 0 and gives (0 - 1 + 5) % 5 = 4.
  expect(cycleIndex(index, length, step)).toBe(expected);
});
