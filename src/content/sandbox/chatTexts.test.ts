/*
 * Pins the exact wording and layout of the messages built from app data, in English and Russian,
 * since they go to the bot as plain text. The cases also cover which optional parts disappear
 * without leaving a separator behind, and how long or nested data is shortened for labels and
 * summaries.
 */
import { expect, test } from 'vitest';
import {
  canvasChoiceText,
  canvasContextBlock,
  canvasContextSummary,
  canvasHealText,
  pickedElementPrompt,
} from './chatTexts';
import { pickedChipLabel } from './pickedElement';

test('formats a choice made in an app as a chat message', () => {
  const action = { artifactTitle: 'Trip', version: 2, label: 'Hotel A', value: null };
  expect(canvasChoiceText(action, 'en')).toBe('🧩 Canvas «Trip» · v2 choice: Hotel A');
  // The value contains a run of three backticks, so the fence grows to four and the value cannot
  // close it early.
  expect(canvasChoiceText({ ...action, version: undefined, value: 'a```b' }, 'ru')).toBe(
    '🧩 Выбор в Canvas «Trip»: Hotel A\n````json\na```b\n````',
  );
});

test('appends the context of an app to a message', () => {
  const offer = (context: string) => ({ context, artifactTitle: 'Trip', summary: '' });
  expect(canvasContextBlock('Look', offer('[1]'), 'en')).toBe(
    'Look\n\n[Canvas context «Trip»]\n```json\n[1]\n```',
  );
  // `42` is valid JSON but not an object or array, so the block is tagged as text. With an empty
  // message, the block stands alone without leading blank lines.
  expect(canvasContextBlock('', offer('42'), 'ru')).toBe(
    '[Контекст Canvas «Trip»]\n```text\n42\n```',
  );
  expect(canvasContextBlock('Look', offer(''), 'en')).toBe('Look');
  expect(canvasContextBlock('Look', null, 'en')).toBe('Look');
});

test('formats a repair request with the error and its line', () => {
  const error = { title: 'Trip', version: 3, message: 'x is not defined', line: 12 };
  expect(canvasHealText(error, 'en')).toBe(
    '🛠 Fix the error in Canvas «Trip» v3: «x is not defined», line 12. Send the full corrected code in one block.',
  );
  expect(canvasHealText({ title: 'Trip', message: 'x', line: null }, 'ru')).toBe(
    '🛠 Почини ошибку в Canvas «Trip»: «x». Пришли исправленный код целиком одним блоком.',
  );
});

test('formats the prompt and the label for a picked element', () => {
  // The empty `outerHtml` makes the prompt fall back to the element's text. Its double space
  // survives there, while the chip label collapses it.
  const picked = { tag: 'b', selector: '#a > b', text: 'Pay  now', outerHtml: '' };
  expect(pickedElementPrompt('Red', { picked, artifactTitle: 'Trip', version: 1 }, 'en')).toBe(
    'Red\n\n[Selected element in Canvas «Trip» v1: <b> · selector #a > b] Edit only this element, keep the rest as is.\n```html\nPay  now\n```',
  );
  expect(pickedElementPrompt('Red', null, 'en')).toBe('Red');
  expect(pickedChipLabel(picked)).toBe('<b> «Pay now»');
  expect(pickedChipLabel(picked, 3)).toBe('<b> «Pay…»');
  expect(pickedChipLabel({ ...picked, text: ' ' })).toBe('<b>');
});

// Nested values and null are written as JSON, other fields as they are. Arrays and text that is
// not JSON skip the field list: only their whitespace is collapsed and their length cut to 60,
// without an ellipsis.
test.each([
  [
    '{"city":"Oslo","days":3,"more":[1],"none":null}',
    'city: Oslo · days: 3 · more: [1] · none: null',
  ],
  ['[1,  2]', '[1, 2]'],
  ['x'.repeat(80), 'x'.repeat(60)],
])('summarizes the context %s', (context, summary) => {
  expect(canvasContextSummary(context)).toBe(summary);
});
