import { expect, it } from 'vitest';
import { canvasChoiceText, canvasContextBlock } from '../../content/sandbox/chatTexts';
import { defaultGreetingText } from '../../i18n/botText';
import { getDisplayText } from './displayText';

const notes = { kind: 'file' as const, name: 'notes.txt', path: 'files/1/notes.txt' };

it.each([
  ['the greeting in the language of the reader', defaultGreetingText, /^Hello\. I.m Tolva/],
  ['no file that stands below', 'Read this\n\n⟦📎 notes.txt⟧', /^Read this$/],
  ['a file that is missing below', 'See ⟦📎 plan.pdf⟧', /^See ⟦📎 plan\.pdf⟧$/],
])('shows in the text of a message: %s', (_, text, shown) => {
  expect(getDisplayText({ text, attachments: [notes] })).toMatch(shown);
});

const app = { artifactTitle: 'Trip', version: 2 };
const choose = (value: string) => canvasChoiceText({ ...app, label: 'My list', value }, 'en');
const offer = (context: string) => ({ ...app, context, summary: '' });

it.each([
  [
    'a choice',
    choose('{"packed":["Socks","Tea"],"days":3,"late":true,"at":{"city":"Oslo"},"more":[]}'),
    '🧩 Canvas «Trip» · v2 choice: My list\n\n- packed: Socks, Tea\n- days: 3\n- late: ✓\n- at: city: Oslo\n- more: –',
  ],
  ['a list with signs', choose('["a*b","```"]'), /\n\n- a\\\*b\n- \\`\\`\\`$/],
  [
    'what an app offers, behind the own words',
    canvasContextBlock('Look', offer('{"total":"$5"}'), 'ru'),
    'Look\n\n[Контекст Canvas «Trip»]\n\n- total: \\$5',
  ],
  [
    'plain words',
    canvasContextBlock('', offer('Two nights'), 'en'),
    /^\[Canvas context «Trip»\]\n\nTwo nights$/,
  ],
  ['code of the own', 'Why?\n```json\n{"a":1}\n```', 'Why?\n```json\n{"a":1}\n```'],
])('makes the text of Canvas messages readable: %s', (_, text, shown) => {
  if (typeof shown === 'string') expect(getDisplayText({ text })).toBe(shown);
  else expect(getDisplayText({ text })).toMatch(shown);
});
