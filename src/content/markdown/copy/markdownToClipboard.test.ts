/*
 * Checks the HTML and the plain text that a message is copied as, and the fallback for input that
 * is too complex. Each case states both results, because they are written from the same tree by
 * different functions.
 */
import { describe, expect, it } from 'vitest';
import { markdownToClipboardSeq59 } from './markdownToClipboard';

describe('converting a message for the clipboard', () => {
  // The footnote is named x but comes out as 1, since notes are numbered by position. In the last
  // case the marker and the digit inside it disappear.
  it.each([
    ['# A\n\n**b** *c*', '<h1>A</h1><p><strong>b</strong> <em>c</em></p>', 'A\n\nb c'],
    ['- a\n- b\n  1. c', '<ul><li>a</li><li>b<ol><li>c</li></ol></li></ul>', '• a\n• b\n  1. c'],
    ['3. a', '<ol start="3"><li>a</li></ol>', '3. a'],
    ['> a\n> b', '<blockquote><p>a\nb</p></blockquote>', '> a\n> b'],
    ['```js\na < b\n```', '<pre><code>a &lt; b</code></pre>', 'a < b'],
    [
      '| a | b |\n|---|---|\n| 1 | 2 |',
      '<table><thead><tr><th>a</th><th>b</th></tr></thead><tbody><tr><td>1</td><td>2</td></tr></tbody></table>',
      'a\tb\n1\t2',
    ],
    ['[a](javascript:x) <i>b</i>', '<p>a &lt;i&gt;b&lt;/i&gt;</p>', 'a <i>b</i>'],
    ['[a](https://b.example/?c&d)', '<p><a href="https://b.example/?c&amp;d">a</a></p>', 'a'],
    [
      'see [a][b]\n\n[b]: https://c.example',
      '<p>see <a href="https://c.example">a</a></p>',
      'see a',
    ],
    ['a[^x]\n\n[^x]: b', '<p>a[1]</p><p>[1] b</p>', 'a[1]\n\n[1] b'],
    ['$a_1 * b_2 * c$ & d', '<p>$a_1 * b_2 * c$ &amp; d</p>', '$a_1 * b_2 * c$ & d'],
    ['a \ue0550\ue056b', '<p>a b</p>', 'a b'],
  ])('converts %j to HTML and plain text', (markdown, html, plain) => {
    expect(markdownToClipboardSeq59(markdown)).toEqual({ html, plain });
  });
});

it('copies Markdown that is too complex to parse as its source text', () => {
  // The text ends with a space, which the normal path would trim, so equality also shows that the
  // source comes back untouched.
  const text = `[^a]: ${'[^a]: '.repeat(20_000)}`;
  expect(markdownToClipboardSeq59(text).plain).toBe(text);
});
