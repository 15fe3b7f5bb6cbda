/*
 * Follows an answer on its way out of the chat: its conversion to HTML and plain text, the writing
 * of both to the clipboard, and the list of web pages it links to. The clipboard tests replace
 * ClipboardItem and navigator with stubs that record the parts of each item, so that the order of
 * events and the fallback to plain text can be observed without a browser's clipboard.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { linkSources } from './linkSources';
import { markdownToClipboardSeq59 } from './markdownToClipboard';
import { writeRichClipboardLazy, writeRichClipboardSeq59 } from './writeRichClipboard';

describe('converting a message for the clipboard', () => {
  // Each row holds Markdown, its HTML and its plain text. The link with a javascript scheme keeps
  // just its text, raw tags are escaped, and the asterisks in a formula do not become emphasis.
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

describe('writing to the clipboard', () => {
  const content = { html: '<b>a</b>', plain: 'a' };
  const written: Record<string, Promise<Blob>>[] = [];
  // Records the parts when an item is constructed, so a test can inspect them while the write is
  // still pending.
  const offerRichItems = (write: () => Promise<void>) => {
    vi.stubGlobal(
      'ClipboardItem',
      class {
        constructor(parts: Record<string, Promise<Blob>>) {
          written.push(parts);
        }
      },
    );
    vi.stubGlobal('navigator', { clipboard: { write } });
  };
  // Empties the array in place, because the stubbed class and the tests share this one constant.
  afterEach(() => written.splice(0));

  // Browsers may refuse a write that starts too long after the click, so the item must be created
  // from promises before the content exists.
  it('starts writing HTML and plain text before the content is ready', async () => {
    offerRichItems(async () => {
      await written[0]?.['text/html'];
    });
    const writePlain = vi.fn();
    // This placeholder is replaced as soon as the content is requested. If that happened only
    // after the call below, finish would do nothing and the copy would never end.
    let finish = (_: typeof content) => {};
    const copied = writeRichClipboardLazy(
      () => new Promise((resolve) => (finish = resolve)),
      writePlain,
      'fallback',
    );
    expect(written).toHaveLength(1);
    finish(content);
    expect(await copied).toBe(true);
    expect((await written[0]?.['text/plain'])?.type).toBe('text/plain');
    expect(writePlain).not.toHaveBeenCalled();
  });

  it('falls back to plain text when rich copying or the content fails', async () => {
    const writePlain = vi.fn(async () => false);
    expect(await writeRichClipboardSeq59(content, writePlain)).toBe(false);
    offerRichItems(() => Promise.reject(new Error('not allowed')));
    await writeRichClipboardSeq59(content, writePlain);
    // Here no content exists to take plain text from, so the third argument is written instead.
    await writeRichClipboardLazy(() => Promise.reject(new Error('offline')), writePlain, 'source');
    expect(writePlain.mock.calls).toEqual([['a'], ['a'], ['source']]);
  });
});

describe('the sources of an answer', () => {
  const urls = (text: string) => linkSources(text).map(({ url }) => url);

  it('lists each link once, labelled with its link text', () => {
    // Both addresses of the first page have the key "a.example/b", so they give one entry: the
    // first address with the label of the second.
    const text =
      'https://www.a.example/b. Then [**The** page](https://a.example/b/#c) and (Docs)(https://d.example).';
    expect(linkSources(text)).toMatchObject([
      { url: 'https://www.a.example/b', host: 'a.example', label: 'The page', letter: 'A' },
      { url: 'https://d.example', label: 'Docs' },
    ]);
  });

  it.each([
    ['in code: `https://a.example`\n```\nhttps://b.example\n```', []],
    ['mailto:a@b.example and [x](mailto:a@b.example)', []],
    [
      '(see https://a.example/b_(c)) «https://d.example»',
      ['https://a.example/b_(c)', 'https://d.example'],
    ],
    [
      '[c](https://a.example/b_(c)) and (d)(https://a.example/d_(e))',
      ['https://a.example/b_(c)', 'https://a.example/d_(e)'],
    ],
    ['**https://a.example/b**, x.https://no.example', ['https://a.example/b']],
  ])('finds the web links in %j', (text, expected) => {
    expect(urls(text)).toEqual(expected);
  });

  it('lists at most 24 links', () => {
    const text = Array.from({ length: 30 }, (_, index) => `https://a${index}.example`).join(' ');
    expect(urls(text)).toHaveLength(24);
  });
});

it('copies Markdown that is too complex to parse as its source text', () => {
  const text = `[^a]: ${'[^a]: '.repeat(20_000)}`;
  expect(markdownToClipboardSeq59(text).plain).toBe(text);
});
