/*
 * Tests the message component from outside: link actions, formatting, handling of raw HTML and
 * link targets, file links, streaming and inline HTML pages. Most tests mount a message with
 * `draw` and query the element it returns, while the streaming tests rerender one mounted message
 * with growing text to see what is kept. The parser modules are loaded beforehand, because the
 * results are mostly read right after rendering. The spy on `parseFence` keeps its real behavior
 * and serves as the render counter.
 */
import { render } from '@testing-library/react';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { onPageEvent } from '../../engine/pageEvents';
import { toMarkdown } from '../../engine/toMarkdown';
import { I18nProvider } from '../../i18n/I18nProvider';
import { type Workspace, WorkspaceContext } from '../../shell/screens/useWorkspace';
import { CanvasAvailableContext } from '../chatContexts';
import type { FileLinkContext } from './fileContext';
import { loadChatMarkdown, loadMarkdownCompletion } from './loaders';
import { MessageMarkdown, type MessageMarkdownProps } from './MessageMarkdown';
import { loadCjkEmphasis } from './parse/cjkEmphasis';
import { parseFence } from './parse/parseBlock';

// `parseFence` is called once per block render, so its calls count the renders.
vi.mock('./parse/parseBlock', { spy: true });

const file: FileLinkContext = {
  threadId: 't',
  messageId: 'm',
  client: new EngineClient(),
  attachments: [],
};
/**
 * Prints both name and path, so the tests can check how each was derived from the link.
 */
const FileChip: MessageMarkdownProps['FileChip'] = ({ link }) => (
  <button type="button">{`${link.name} at ${link.path}`}</button>
);

/**
 * Shared by first renders and rerenders, so the tree keeps its shape and React updates the message
 * in place. The context value makes the canvas button available.
 */
const element = (props: MessageMarkdownProps) => (
  <I18nProvider>
    <CanvasAvailableContext value>
      <MessageMarkdown {...props} />
    </CanvasAvailableContext>
  </I18nProvider>
);

/**
 * Mounts a new message on each call. Earlier ones may still be in the document within the same
 * test, so queries should start from the returned element.
 */
function draw(text: string, props: Partial<MessageMarkdownProps> = {}): HTMLElement {
  const { container } = render(element({ text, ...props }));
  const message = container.querySelector<HTMLElement>('[data-message-md-seq58]');
  // Fails here with a clear reason instead of letting a later query run on null.
  if (!message) throw new Error('No message was drawn.');
  return message;
}

// The loaders are asynchronous, but `draw` returns at once; without this step it would see plain
// paragraphs.
beforeAll(async () => {
  await Promise.all([loadChatMarkdown(), loadMarkdownCompletion(), loadCjkEmphasis()]);
});

it('opens the access requests from a link in a message', () => {
  const listener = vi.fn();
  const stop = onPageEvent('tolva:r19', listener);
  // If no button is drawn, the optional call does nothing and the expectation below fails, because
  // the listener got no event.
  draw('[Codes & access](tolva://access)').querySelector('button')?.click();
  // Unsubscribes before the assertion, so a failure leaves no listener behind for later tests.
  stop();
  expect(listener.mock.calls[0]?.[0]).toEqual({ view: 'access', tab: 'requests' });
});

it('opens a chat from a link in a message', async () => {
  const openSearchResult = vi.fn(async () => true);
  // The link needs only this one method, so the rest of the workspace is left out and the cast
  // satisfies the type.
  const workspace = { engine: { openSearchResult } } as unknown as Workspace;
  const text = '[See the run](tolva://chat/b-1/t-2)';
  // Without a workspace there is nothing that could open the chat, so the link must not become a
  // button.
  expect(draw(text).querySelector('button')).toBeNull();
  const { getByRole } = render(
    <WorkspaceContext value={workspace}>{element({ text })}</WorkspaceContext>,
  );
  getByRole('button', { name: 'See the run' }).click();
  // The path of the link supplies both ids: `b-1` is the bot and `t-2` the thread.
  const chat = { type: 'thread', botId: 'b-1', threadId: 't-2' };
  // Polls for the call, so it may also come after the click handler has returned.
  await vi.waitFor(() => expect(openSearchResult).toHaveBeenCalledWith(chat));
});

// Each name contains characters that Markdown would interpret. `toMarkdown` has to escape them so
// that rendering gives back exactly the original string.
it.each([
  '*a* _b_ __c__ ~~d~~ `e` $x^2$ f_g',
  '[a](https://b.example) ![c](d.png) [x^2=1] (e)(https://f.example)',
  '<b>a</b> &amp; &copy \\(x^2\\) \\[x^2\\]',
  '# a',
  '- [ ] b',
  '12. c',
  'https://a.example and www.b.example',
])('shows a foreign name as it is: %s', (name) => {
  const [line] = draw(toMarkdown(name)).querySelectorAll('p');
  expect(line?.textContent).toBe(name);
  // Equal text alone would not reveal a name wrapped in a link or emphasis, so the paragraph must
  // also contain no elements.
  expect(line?.querySelector('*')).toBeNull();
  // The escaped name also has to hold directly between emphasis marks, where its own marks could
  // pair with the outer ones.
  expect(draw(`**${toMarkdown(name)}** asks`).textContent).toBe(`${name} asks`);
});

describe('Markdown in a message', () => {
  // Each row holds the Markdown, a selector for the expected elements and their texts in document
  // order. The selector checks structure and attributes, the list checks content and number:
  // `~~a~~ 2~3 and 4~5` must give a single `del`, so single tildes between digits stay text.
  it.each([
    ['# One\n\n###### Six', 'h3.message-h1-seq58, h6.message-h4-seq58', ['One', 'Six']],
    ['3. a\n4. b', 'ol[start="3"] > li', ['a', 'b']],
    ['- [x] done\n- [ ] open', 'li:has(input[disabled])', ['done', 'open']],
    ['> a\n> b', 'blockquote.message-quote-seq58', ['a\nb']],
    ['a<br>b', 'p:has(br)', ['ab']],
    ['[a](tolva://settings/computers)', 'button.message-link-seq58', ['a']],
    ['[a](tolva://access)', 'button.message-link-seq58', ['a']],
    ['~~a~~ 2~3 and 4~5', 'del', ['a']],
    ['$5 and $10', 'p:not(:has(*))', ['$5 and $10']],
    ['where $x^2$ is $5', '[role="math"]', ['$x^2$']],
    ['| a | b |\n|--|--:|\n| 1 | *2* |', 'th, td[style*="right"] em', ['a', 'b', '2']],
    ['⟦📎 plan.pdf⟧ here', '.message-attachment-chip-475', ['📎 plan.pdf']],
    [
      'see [the guide][g]\n\n[g]: https://a.example/x',
      'a[href="https://a.example/x"]',
      ['the guide'],
    ],
    [
      'see [`map()`][1] and [1]\n\n## Sources\n[1]: https://a.example/map "Map"',
      'a[href="https://a.example/map"]',
      ['map()', '1'],
    ],
    ['见 https://a.example/x。谢谢', 'a[href="https://a.example/x"]', ['https://a.example/x']],
    [
      '（https://a.example/x，https://a.example/中文）',
      'a',
      ['https://a.example/x', 'https://a.example/中文'],
    ],
    ["[it](https://a.example/it's)", 'a[href="https://a.example/it%27s"]', ['it']],
    ['点击**「保存」**按钮', 'strong', ['「保存」']],
    ['| a |\n|---|\n| $P(A\\|B)$ |', '[role="math"]', ['$P(A|B)$']],
    ['a[^n] b\n\n[^n]: The **note**.', '.message-notes li, sup', ['1', 'The note.']],
    ['(Docs)(https://a.example/b_(c))', 'a[href="https://a.example/b_(c)"]', ['Docs']],
  ])('renders %j', (text, selector, found) => {
    const texts = [...draw(text).querySelectorAll(selector)].map((node) =>
      node.textContent?.trim(),
    );
    expect(texts).toEqual(found);
  });

  it('does not format text inside code', () => {
    const message = draw('`**a** (b)(https://c.example)`\n\n```\n<b>$1$</b>\n```');
    expect(message.querySelector('strong, a, b, [role="math"]')).toBeNull();
    // Inline code comes first, then the fenced block, each with its marks unchanged and without a
    // trailing line break.
    expect([...message.querySelectorAll('code')].map((code) => code.textContent)).toEqual([
      '**a** (b)(https://c.example)',
      '<b>$1$</b>',
    ]);
  });
});

describe('unsafe content in a message', () => {
  it.each([
    '<script>alert(1)</script>',
    '<img src=x onerror=alert(1)>',
    'text <iframe src="https://evil.example"></iframe> <b onclick="x()">b</b>',
    '<svg><a xlink:href="javascript:alert(1)"><text>x</text></a></svg>',
    '- <style>*{display:none}</style>',
  ])('shows %j as text', (text) => {
    const message = draw(text);
    // The tags must appear literally. Only the leading list mark of the last sample is removed,
    // because it becomes a list item.
    expect(message.textContent).toBe(text.replace(/^- /, ''));
    // Text equality would not notice an additional element without text, such as an image, so the
    // elements are excluded separately.
    expect(message.querySelector('script, img, iframe, svg, style, [onclick]')).toBeNull();
  });

  // Covers script and data schemes, mixed case, addresses without a scheme, local files, images
  // and reference definitions. The label must remain and the target must disappear, so the whole
  // text is just `a`.
  it.each([
    '[a](javascript:alert(1))',
    '[a](JaVaScRiPt:alert(1))',
    '[a](data:text/html,x)',
    '[a](//evil.example)',
    '[a](/relative)',
    '[a](file:///etc/passwd)',
    '![a](data:image/png;base64,x)',
    '[a][b]\n\n[b]: vbscript:x',
  ])('creates no link for %j', (text) => {
    const message = draw(text);
    expect(message.querySelector('a, img')).toBeNull();
    expect(message.textContent).toBe('a');
  });

  it('shows links to external images instead of loading them', () => {
    // The first image has no description and is labelled with its host, the second uses its
    // description. An `img` element would make the browser request the address.
    const message = draw('![](https://www.evil.example/pixel.png?id=1) ![cat](https://a.example)');
    expect(message.querySelector('img')).toBeNull();
    expect([...message.querySelectorAll('a')].map((link) => link.textContent)).toEqual([
      '🖼 www.evil.example',
      '🖼 cat',
    ]);
  });

  it('shows text that would block the parser without formatting', () => {
    for (const part of ['[', '*a_', '> ', '- ', '`a', 'www._', 'a@', '$a']) {
      // Builds about 100,000 characters of one repeated mark; `repeat` drops the fraction, so
      // `*a_` occurs 33,333 times. The `x` at both ends keeps the text from starting with a block
      // mark or ending in a space.
      const text = `x${part.repeat(100_000 / part.length)}x`;
      expect(draw(text).textContent, part).toBe(text);
    }
  });
});

describe('links to files on the computer', () => {
  // Has four file addresses: a link, a bare address, an image and one inside code. The last must
  // stay text, so three chips are expected.
  const text =
    'See [report](file:///home/a/My%20report.pdf), file:///home/a/b.txt. ![c](file:///home/c.png) `file:///d`';

  it('are rendered by the given component', () => {
    const message = draw(text, { fileCtxSeq55: file, FileChip });
    // The name comes from the link text, from the file name of a bare address or from the image
    // description. `%20` in the path is decoded to a space.
    expect([...message.querySelectorAll('button')].map((chip) => chip.textContent)).toEqual([
      'report at /home/a/My report.pdf',
      'b.txt at /home/a/b.txt',
      'c at /home/c.png',
    ]);
    // The full stop after the bare address belongs to the sentence and must stay outside the chip.
    expect(message.textContent).toContain('b.txt. ');
    expect(message.querySelector('code')?.textContent).toBe('file:///d');
  });

  it('are plain text without a component for them', () => {
    expect(draw(text).querySelector('a, button')).toBeNull();
  });
});

describe('a streaming text', () => {
  // Joins different kinds of blocks with blank lines. The fence has a blank line of its own that
  // must not split it, and only the last paragraph contains a file address, which the rerender
  // test relies on.
  const answer = [
    'A first paragraph with **bold words**, `code` and [a link](https://a.example/b).',
    '- one item\n- another *item*\n  - below it',
    'Code:\n```js\nconst a = 1;\n\nconst b = 2;\n```',
    '| City | Rent |\n|---|---|\n| Lisbon | 860 |',
    '## The end\n\nIt costs $5. See file:///home/a.txt',
  ].join('\n\n');

  it('renders at most one block for each new piece of text', () => {
    const { rerender, container } = render(element({ text: '', streamingSeq58: true }));
    const drawn: number[] = [];
    // Adds one character at a time, so each position is tried as the end of the text, including
    // the middle of a mark.
    for (let end = 1; end <= answer.length; end++) {
      // Clears the earlier calls, so each count covers a single rerender.
      vi.mocked(parseFence).mockClear();
      rerender(element({ text: answer.slice(0, end), streamingSeq58: true }));
      drawn.push(vi.mocked(parseFence).mock.calls.length);
    }
    // A count of 2 would mean that a finished block was parsed again. The exact value also fails
    // if the spy was never called.
    expect(Math.max(...drawn)).toBe(1);

    // Keeps the DOM node itself, so the check below can tell an update in place from a replacement
    // with equal content.
    const paragraph = container.querySelector('p');
    vi.mocked(parseFence).mockClear();
    // The text is unchanged, but streaming ends and the file context arrives.
    rerender(element({ text: answer, fileCtxSeq55: file, FileChip }));
    // Only the block with the file link renders again.
    expect(parseFence).toHaveBeenCalledTimes(1);
    expect(container.querySelector('p')).toBe(paragraph);
    // A message that grew in pieces must have the same structure, attributes and text as one
    // rendered in a single step.
    const whole = render(element({ text: answer, fileCtxSeq55: file, FileChip })).container;
    expect(container.isEqualNode(whole)).toBe(true);
  });

  it('never shows unfinished Markdown marks', () => {
    const { rerender, container } = render(element({ text: '' }));
    for (let end = 1; end <= answer.length; end++) {
      rerender(element({ text: answer.slice(0, end), streamingSeq58: true }));
      // Code blocks are left out, since these characters may be legitimate there. The line break
      // keeps the end of one element and the start of the next from forming a mark together.
      const words = [...container.querySelectorAll('p, li, h4, td, th')]
        .map((node) => node.textContent)
        .join('\n');
      // The message shows the last 30 characters received, which locates the failing step.
      expect(words, answer.slice(0, end).slice(-30)).not.toMatch(/\*|`|\]\(|\||##/);
    }
  });

  it('offers no canvas for an unfinished code block', () => {
    const message = draw('Page:\n```html\n<p>', { streamingSeq58: true });
    const block = message.querySelector('[data-code-block-seq59]');
    expect(block?.hasAttribute('data-open')).toBe(true);
    expect(message.querySelector('[data-canvas-open-seq70]')).toBeNull();
    // The same kind of unclosed fence counts as finished once the message no longer streams, so
    // the button appears.
    expect(draw('```html\n<p>').querySelector('[data-canvas-open-seq70]')).not.toBeNull();
  });
});

describe('an HTML page in an answer', () => {
  // The `viewBox` stands in the opening tag, so the proportions of the drawing are known before
  // its content arrives.
  const page =
    '<!doctype html><title>Rents</title><svg viewBox="0 0 600 300"><rect width="9"/></svg>';
  const answer = `Here:\n\n\`\`\`html\n${page}\n\`\`\`\n\nAnd on.`;
  const props = { hasPages: true };

  it('keeps its frame and height from the first lines to the finished card', async () => {
    const { container, rerender } = render(element({ text: 'Here:', ...props }));
    const renderUntil = (end: number) =>
      rerender(element({ text: answer.slice(0, end), streamingSeq58: true, ...props }));
    // Stops right before the first shape: the title and the opening `svg` tag are there, but the
    // fence is still open.
    renderUntil(answer.indexOf('<rect'));
    // The page view is imported on demand, so the card appears some time after the render.
    const card = await vi.waitFor(() => {
      const found = container.querySelector<HTMLElement>('.show-html-471 > :last-child');
      if (!found) throw new Error('The card has not come yet.');
      return found;
    });
    expect(container.querySelector('.show-html-471 strong')?.textContent).toBe('Rents');
    // Remembers the height of the early card to compare it with the frame of the closed page.
    const { height } = card.style;
    // Leaves out only the last three characters of the closing sentence, so the fence is closed
    // while the message still streams.
    renderUntil(answer.length - 3);
    const frame = container.querySelector('iframe');
    expect(frame?.style.height).toBe(height);
    // The source writes the `rect` as self-closing, but the frame's document has an ordinary start
    // tag, so the search text differs from the source.
    expect(frame?.srcdoc).toContain('<rect width="9">');
    rerender(element({ text: answer, ...props }));
    // It must be the same element, because a replaced iframe would load its document again.
    expect(container.querySelector('iframe')).toBe(frame);
  });

  it('is shown as code if it is large, incomplete or written by the user', () => {
    // Each case fails a different condition: the first page is too large for a card, the second is
    // only a fragment, and the third lacks `hasPages`.
    for (const [text, own] of [
      [answer.replace('<rect', `${'я'.repeat(50_000)}<rect`), props],
      ['```html\n<b>x</b>\n```', props],
      [answer, {}],
    ] as const) {
      const message = draw(text, own);
      expect(message.querySelector('[data-code-block-seq59]')).not.toBeNull();
      // The fences are closed, so the code view offers the canvas button in all three cases.
      expect(message.querySelector('[data-canvas-open-seq70]')).not.toBeNull();
    }
  });
});
