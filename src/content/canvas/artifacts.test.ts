/*
 * Checks how artifacts are found in a bot's answers, numbered as versions and found again when the
 * canvas is asked to open one. Small helpers build messages and fenced code, so each case shows
 * just the text that matters. Script detection and the quoted edit prompt are covered too.
 */
import { expect, it } from 'vitest';
import type { Message } from '../../engine/records/types';
import {
  artifactHash,
  artifactId,
  canvasEditPrompt,
  extractArtifacts,
  hasLiveScript,
  resolveCanvasOpen,
} from './artifacts';

/**
 * `more` is spread last, so a case can override the role or add an HTML page.
 */
const answer = (id: string, text: string, more: Partial<Message> = {}): Message => ({
  id,
  role: 'bot',
  kind: 'text',
  text,
  at: 0,
  ...more,
});
const fence = (info: string, code: string) => `\`\`\`${info}\n${code}\n\`\`\``;
/**
 * Big because of its four body rows; two columns alone would not be enough. The last row holds a
 * link and bold text, which a rendered table loses.
 */
const bigTable =
  '| City | Rent |\n|:--|--:|\n| A | 1 |\n| B | 2 |\n| C | 3 |\n| [D](https://d.example) | **4** |';

it('computes the id of an artifact from the UTF-16 units of its code', () => {
  // The id ignores outer whitespace, so ` abc` with a line break has the same id as `abc`.
  expect(artifactId('svg', ' abc\n')).toBe('svg-7aigaz');
  // This letter is one UTF-16 unit but two bytes in UTF-8, so hashing bytes would show up here.
  expect(artifactHash('ё')).toBe('1mtu0os');
});

it('numbers the artifacts of a thread, without duplicates', () => {
  // The user's drawing is skipped, so the `svg` belongs to `second`. Repeated code, a blank block
  // and the `js` block, whose pipe makes no table, add nothing.
  const messages = [
    answer('question', fence('svg', '<svg/>'), { role: 'user' }),
    answer('first', `${fence('html', '<p>two</p>')}\n\n${bigTable}`, {
      html: { html: '<p>one</p>', title: 'Page' },
    }),
    answer('second', `${fence('HTML preview', '<p>two</p>')} ${fence('svg', '<svg/>')}`),
    answer('third', `${fence('svg', '<svg/>')} ${fence('html', ' ')} ${fence('js', 'a|b')}`),
  ];
  const found = extractArtifacts(messages).map(
    ({ kind, messageId, version, total, title }) =>
      `${kind} ${version}/${total} ${messageId} ${title ?? ''}`,
  );
  expect(found).toEqual([
    'html 1/2 first Page',
    'html 2/2 first ',
    'table 1/1 first ',
    'svg 1/1 second ',
  ]);
});

it('finds the requested version, or shows an unknown one alone', () => {
  const artifacts = extractArtifacts([
    answer('a', fence('html', 'one')),
    answer('b', `${fence('html', 'two')}\n${bigTable}`),
  ]);
  // The index counts within the artifacts of one kind: `two` is the second page, and the table
  // beside it doesn't count.
  expect(resolveCanvasOpen(artifacts, { kind: 'html', code: 'two\n' }).index).toBe(1);

  // Without the link and the emphasis the code has another id, so the table can only be found by
  // comparing its plain cell texts.
  const rendered = bigTable.replace('[D](https://d.example)', 'D').replace('**4**', '4');
  const table = resolveCanvasOpen(artifacts, { kind: 'table', code: rendered });
  expect(table.list[table.index]?.messageId).toBe('b');

  const unknown = resolveCanvasOpen(artifacts, { kind: 'html', code: 'new', title: 'New' });
  expect(unknown).toMatchObject({ index: 0, list: [{ title: 'New', version: 1, total: 1 }] });
});

// The indentation to remove is 3 characters in the first case, 4 in the second, where the marker
// `10. ` itself sets the width, and 0 in the last.
it.each([
  ['1. Open it:\n\n   ```html\n   <ul>\n     <li>\n   </ul>\n   ```'],
  ['10. ```html\n    <ul>\n      <li>\n    </ul>\n    ```'],
  ['```html\n<ul>\n  <li>\n</ul>\n```'],
])('finds a page that is indented in a list %#', (text) => {
  // The second page makes the expected list two long. A page that was not found would come back
  // alone, also with index 0.
  const artifacts = extractArtifacts([answer('a', text), answer('b', fence('html', 'two'))]);
  const drawn = { kind: 'html', code: '<ul>\n  <li>\n</ul>' } as const;
  expect(resolveCanvasOpen(artifacts, drawn)).toMatchObject({ index: 0, list: [{}, {}] });
});

it.each([
  ['<button onclick="go()">', true],
  ['<SCRIPT src=x>', true],
  ['<p>a script in words</p>', false],
])('detects a script in %s: %s', (html, isLive) => {
  expect(hasLiveScript(html)).toBe(isLive);
});

it('quotes only the beginning of a long artifact', () => {
  const [artifact] = extractArtifacts([answer('a', fence('html', 'x'.repeat(1300)))]);
  if (!artifact) throw new Error('nothing found');
  // 1300 characters are cut to 1200, and the ellipsis gets a line of its own inside the fence. A
  // table is quoted without a fence.
  expect(canvasEditPrompt(artifact, 'en')).toBe(
    `Edit Canvas v1 (HTML):\n${fence('html', `${'x'.repeat(1200)}\n…`)}\n\n`,
  );
  expect(canvasEditPrompt({ ...artifact, kind: 'table', code: '| a |' }, 'ru')).toBe(
    'Правка Canvas v1 (таблицу):\n| a |\n\n',
  );
});
