// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest';
import { placePill, readSelectedText, selectionToSafeHtml } from './selectedText';

// Removes the feed that a test has put on the page, so that the next one starts empty.
afterEach(() => document.body.replaceChildren());

function fragmentOf(html: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = html;
  // The contents of a template belong to a separate document. The deep copy belongs to the page's
  // own.
  return document.importNode(template.content, true);
}

it.each([
  [
    '<table class="x"><tbody><tr><td onclick="a()">1</td></tr></tbody></table>',
    '<table><tbody><tr><td>1</td></tr></tbody></table>',
  ],
  ['<a href="javascript:alert(1)">go</a>', 'go'],
  [
    '<a href="https://a.example/?a=1&b=2" id="x">go</a>',
    '<a href="https://a.example/?a=1&amp;b=2">go</a>',
  ],
  ['<div>a<button>Copy</button><svg><text>b</text></svg><style>p{}</style></div>', 'a'],
  ['<p>1 &lt; 2<br>"x"</p>', '<p>1 &lt; 2<br>&quot;x&quot;</p>'],
  ['<h1>Big</h1><!-- note --><img src="x">', 'Big'],
])('copies the selection %s as safe HTML', (html, safe) => {
  // Tags outside the allowed set, such as div and h1, go but their text stays. Buttons, styles and
  // SVG go together with their text.
  expect(selectionToSafeHtml(fragmentOf(html))).toBe(safe);
});

/**
 * Builds a finished answer, an answer without id and author, and a user message. Returns a
 * function that selects from one text to another, counted from 0, and reads the selection.
 */
function showFeed() {
  document.body.innerHTML = `<main>
    <article class="message message--assistant" id="message-m1">
      <span class="message-author">Mira</span><p class="message-text"><b>One</b> two</p>
    </article>
    <article class="message message--assistant"><p class="message-text">Three</p></article>
    <article class="message message--user" id="message-m3"><p class="message-text">Four</p></article>
  </main>`;
  const texts = [...document.querySelectorAll('.message-text')];
  // Filled in only where the test environment lacks them. With no line rectangles, the bounds come
  // from the second method.
  Range.prototype.getClientRects ??= () => [] as unknown as DOMRectList;
  Range.prototype.getBoundingClientRect ??= () => new DOMRect(1, 2, 3, 4);
  return (from: number, to: number, end = texts[to]?.childNodes.length ?? 0) => {
    const selection = document.getSelection();
    const [first, last] = [texts[from], texts[to]];
    if (!first || !last) throw new Error('no such text');
    selection?.setBaseAndExtent(first, 0, last, end);
    return readSelectedText(selection, document.querySelector('main'));
  };
}

it('accepts only a selection within one answer', () => {
  const mark = showFeed();
  const one = { text: 'One two', html: '<b>One</b> two', messageId: 'm1', author: 'Mira' };
  expect(mark(0, 0)).toMatchObject(one);
  expect(mark(1, 1)).toMatchObject({ text: 'Three', messageId: '', author: '' });
  // The first selection spans two answers, the second runs on into the user's message, and the
  // third starts there.
  expect([mark(0, 1), mark(1, 2), mark(2, 2)]).toEqual([null, null, null]);
  // A triple click selects up to the start of the next paragraph, which must not count as
  // selected.
  expect(mark(0, 1, 0)).toMatchObject(one);
});

it('is placed above the selection, and below it on touch screens', () => {
  const page = { width: 400, height: 600 };
  const pill = { width: 200, height: 40 };
  const box = { left: 0, top: 100, bottom: 120, width: 100 };
  // 100 - 40 leaves the pill touching the selection, and a gap of 8 gives 52. On touch it goes 12
  // below the bottom, at 132.
  expect(placePill(box, pill, page, false)).toEqual({ left: 8, top: 52 });
  expect(placePill(box, pill, page, true)).toEqual({ left: 8, top: 132 });
  // 590 + 12 would leave the page, so the top stops at 600 - 40 - 8 = 552.
  expect(placePill({ ...box, bottom: 590 }, pill, page, true).top).toBe(552);
});
