/*
 * Checks getDisplayText with a greeting, file markers and Canvas data. The Canvas samples come
 * from the helpers in chatTexts, so a change of their format that canvasDataPattern no longer
 * matches fails here.
 */
import { expect, it } from 'vitest';
import { canvasChoiceText, canvasContextBlock } from '../../content/sandbox/chatTexts';
import { defaultGreetingText } from '../../i18n/botText';
import { getDisplayText } from './displayText';

/**
 * Only the name is compared with a marker: notes.txt is attached, so its marker goes, while
 * plan.pdf is not and stays.
 */
const notes = { kind: 'file' as const, name: 'notes.txt', path: 'files/1/notes.txt' };

it.each([
  [
    'the default greeting appears in the interface language',
    defaultGreetingText,
    /^Hello\. I.m Tolva/,
  ],
  ['the marker of an attached file is removed', 'Read this\n\n⟦📎 notes.txt⟧', /^Read this$/],
  ['the marker of a missing file stays', 'See ⟦📎 plan.pdf⟧', /^See ⟦📎 plan\.pdf⟧$/],
])('converts the text of a message: %s', (_, text, shown) => {
  expect(getDisplayText({ text, attachments: [notes] })).toMatch(shown);
});

const app = { artifactTitle: 'Trip', version: 2 };
const choose = (value: string) => canvasChoiceText({ ...app, label: 'My list', value }, 'en');
const offer = (context: string) => ({ ...app, context, summary: '' });

// Nested values end up on one line: {"city":"Oslo"} under "at" gives "at: city: Oslo". An empty
// list joins to an empty string and becomes a dash.
it.each([
  [
    'a choice with several values',
    choose('{"packed":["Socks","Tea"],"days":3,"late":true,"at":{"city":"Oslo"},"more":[]}'),
    '🧩 Canvas «Trip» · v2 choice: My list\n\n- packed: Socks, Tea\n- days: 3\n- late: ✓\n- at: city: Oslo\n- more: –',
  ],
  ['a choice with Markdown characters', choose('["a*b","```"]'), /\n\n- a\\\*b\n- \\`\\`\\`$/],
  [
    "data from an app after the user's text",
    canvasContextBlock('Look', offer('{"total":"$5"}'), 'ru'),
    'Look\n\n[Контекст Canvas «Trip»]\n\n- total: \\$5',
  ],
  [
    'plain text from an app',
    canvasContextBlock('', offer('Two nights'), 'en'),
    /^\[Canvas context «Trip»\]\n\nTwo nights$/,
  ],
  [
    "a JSON code block in the user's text stays unchanged",
    'Why?\n```json\n{"a":1}\n```',
    'Why?\n```json\n{"a":1}\n```',
  ],
])('makes the text of Canvas messages readable: %s', (_, text, shown) => {
  // A string must equal the whole result. With toMatch it would pass as a mere part of it.
  if (typeof shown === 'string') expect(getDisplayText({ text })).toBe(shown);
  else expect(getDisplayText({ text })).toMatch(shown);
});
