// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest';
import { replaceAttachmentTags } from './messageText';
import { applyLanguage } from './translate';

// The last test switches to Russian, while the tables expect English words such as "File" and
// "Connections".
afterEach(() => applyLanguage('en'));

const fence = '```';

// An unclosed tag ends at its own ">" if another opening tag comes next, so " Look: " survives.
// Entities are decoded just once: "&amp;lt;" becomes "&lt;", not "<". The decoded line break is
// then dropped as a control character.
it.each([
  [
    'a pair of tags with a path',
    '<attached-file path="/a/b/notes.md">text</attached-file>',
    '⟦📎 notes.md⟧',
  ],
  [
    'a closing tag of the other type',
    "<ATTACHED-file name='a.md'>x</attached-image>!",
    '⟦📎 a.md⟧!',
  ],
  ['a self-closing tag', 'Hi\n\n<attached-image path="C:\\x\\cat.png" />', 'Hi\n\n⟦📎 cat.png⟧'],
  [
    'other attributes that contain "name"',
    '<attached-file filename="x" data-name="y" name="z.txt"/>',
    '⟦📎 z.txt⟧',
  ],
  ['a missing name', '<attached-file>', '⟦📎 File⟧'],
  ['a closing tag alone stays unchanged', 'a </attached-file> b', 'a </attached-file> b'],
  ['an incomplete tag stays unchanged', 'a <attached-file name="x', 'a <attached-file name="x'],
  [
    'text between an unclosed tag and the next pair',
    '<attached-file name="a"> Look: <attached-file name="b">x</attached-file>',
    '⟦📎 a⟧ Look: ⟦📎 b⟧',
  ],
  [
    'escaped characters in a name',
    '<attached-file name="R&amp;D &amp;lt; &quot;1&quot;&#10;.pdf" />',
    '⟦📎 R&D &lt; "1".pdf⟧',
  ],
  [
    'a name above the length limit',
    `<attached-file name="${'x'.repeat(300)}"/>`,
    `⟦📎 ${'x'.repeat(160)}⟧`,
  ],
])('replaces attachment tags with markers: %s', (_, text, shown) => {
  expect(replaceAttachmentTags(text)).toBe(shown);
});

// Code ends only at a matching mark: "~~~" does not close "~~~~", and a single backtick does not
// close a double one. A blank line ends the search for a closing backtick, so a lone one protects
// nothing. In a code block that is never closed, names stay but attachment tags are still
// replaced; in a closed block both stay.
it.each([
  ['KovaBot and open kova  bot use Composio.', 'Tolva and Tolva use Connections.'],
  ['  two  blanks  ', '  two  blanks  '],
  [
    '[Composio](https://app.composio.dev/link?a=kovabot) now',
    '[Connections](https://app.composio.dev/link?a=kovabot) now',
  ],
  [
    'Write to help@composio.dev, see composio.dev/docs.',
    'Write to help@composio.dev, see composio.dev/docs.',
  ],
  ['Run `pip install composio` for composio', 'Run `pip install composio` for Connections'],
  ['``a ` composio`` composio', '``a ` composio`` Connections'],
  ['A lone ` before composio\n\nand ` after', 'A lone ` before Connections\n\nand ` after'],
  [`${fence}sh\nkovabot\n${fence}\nkovabot`, `${fence}sh\nkovabot\n${fence}\nTolva`],
  [
    `> ~~~~\n> kovabot\n> ~~~\n> kovabot\n> ~~~~\nkovabot`,
    `> ~~~~\n> kovabot\n> ~~~\n> kovabot\n> ~~~~\nTolva`,
  ],
  [`${fence}\nkovabot\n\n<attached-file name="a.md" />`, `${fence}\nkovabot\n\n⟦📎 a.md⟧`],
  [
    `${fence}html\n<attached-file name="a.md" />\n${fence} \n`,
    `${fence}html\n<attached-file name="a.md" />\n${fence} \n`,
  ],
])('replaces product names only in running text: %j', (text, shown) => {
  expect(replaceAttachmentTags(text)).toBe(shown);
});

it('uses the interface language, and returns an empty text for null', () => {
  applyLanguage('ru');
  // Without a name or a path, the marker falls back to the translated word for a file.
  expect(replaceAttachmentTags('<attached-file/> composio')).toBe('⟦📎 Файл⟧ Подключения');
  expect(replaceAttachmentTags(null)).toBe('');
});
