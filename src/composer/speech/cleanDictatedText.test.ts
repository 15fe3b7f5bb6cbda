/*
 * Checks which words are removed under each language setting, and how spaces, capital letters and
 * the final full stop are corrected.
 */
import { expect, test } from 'vitest';
import { cleanDictatedText } from './cleanDictatedText';

// "Like" goes in the second row because it stands between commas. It stays in the third, where no
// comma follows it.
test.each([
  ['en', 'you know, we we should um, go', 'We should go.'],
  ['en', 'it was, like, cold ,right', 'It was, cold, right.'],
  ['en', 'like my photo', 'Like my photo.'],
  ['auto', 'um, hello.Then  the end,', 'Hello. Then the end.'],
  ['ru', 'ну, э, привет привет, как бы, всем', 'Привет, всем.'],
  // A filler sound in one language can be a word in another.
  ['auto', 'kommt er um acht', 'Kommt er um acht.'],
  ['de', 'kommt er?', 'Kommt er?'],
  [
    'auto',
    'call 555 555 12 or write to ann@example.com',
    'Call 555 555 12 or write to ann@example.com.',
  ],
  ['auto', '  ', ''],
])('cleans up dictated text (%s): %s', (language, dictated, text) => {
  expect(cleanDictatedText(dictated, language)).toBe(text);
});
