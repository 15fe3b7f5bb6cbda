// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest';
import { findMatches, findTextRanges } from './findTextRanges';

afterEach(() => document.body.replaceChildren());

/**
 * A range gives the text as it stands in the page, so the results keep their capitals although the
 * search ignores case.
 */
const found = (query: string) => findTextRanges(document, query).map((range) => range.toString());

it('finds text in messages, but not in names, times, buttons or cards', () => {
  document.body.innerHTML = `
    <p>tea outside</p>
    <div class="message-list"><article><div class="message-content">
      <span class="message-author">Tea house</span>
      <p>Green TEA and <b>black tea</b></p><p>te<i>a</i></p>
      <time>tea time</time><button><span>tea</span></button>
      <div data-find590-skip><code>tea-secret</code></div>
      <div class="agent-card8">iced tea</div>
    </div></article></div>`;
  // The text nodes are searched one by one, so "te<i>a</i>" is no match. The last result is "iced
  // tea": its element matches the container selector and lies inside another container, yet it is
  // counted once.
  expect(found(' tEa ')).toEqual(['TEA', 'tea', 'tea']);
  expect(found('   ')).toEqual([]);
});

it('stops at 2000 matches', () => {
  document.body.innerHTML = `<div class="message-list"><div class="message-content">
    <p>${'ab '.repeat(1500)}</p><p>${'ab '.repeat(1500)}</p></div></div>`;
  // The first paragraph gives 1500 matches and the second only the 500 that are left of the limit.
  expect(found('ab')).toHaveLength(2000);
});

it.each([
  ['aaaa', 'aa', ['aa', 'aa']],
  // In lower case, the Turkish capital İ has two code units.
  ['İstanbul, İzmir', 'zmir', ['zmir']],
  ['İİİ', 'i', ['İ', 'İ', 'İ']],
  ['Привет ПРИВЕТ', 'привет', ['Привет', 'ПРИВЕТ']],
])('in "%s" finds "%s"', (text, query, expected) => {
  // Slicing the original text proves that the positions were converted back. "İİİ" has six code
  // units in lower case, with "i" at 0, 2 and 4, which must become the characters 0, 1 and 2.
  expect(findMatches(text, query).map(([start, end]) => text.slice(start, end))).toEqual(expected);
});
