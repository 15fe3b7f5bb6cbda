// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { getNoticeTone, getNoticeTop } from './noticeTone';

// The cases cover English and Russian wording. "No errors found" is a success because the word
// boundary after "error" in the pattern does not match the longer word "errors". The notice about
// Vault contains "no longer", which counts as a refusal only before certain words.
it.each([
  ["Couldn't stop the answer. Try again.", 'error'],
  ['Не удалось остановить ответ. Попробуйте ещё раз.', 'error'],
  ['Исправьте ошибки', 'error'],
  ['Could not complete the request. Check the connection and try again.', 'error'],
  ['Your session ended. What you wrote is kept.', 'error'],
  ['Этих данных больше нет. Обновите раздел.', 'error'],
  ['The face was not saved: the browser’s storage is full.', 'error'],
  ['This time has already passed. Choose a date and time in the future.', 'error'],
  ['Это время уже прошло. Выберите дату и время в будущем.', 'error'],
  ['No errors found', 'success'],
  ['Automation enabled', 'success'],
  ['Added to Vault. The value is no longer displayed.', 'success'],
])('the notice "%s" has the type %s', (notice, tone) => {
  expect(getNoticeTone(notice)).toBe(tone);
});

it('recognises the text of an engine error as an error notice', () => {
  // The text comes from the engine's own function, so new wording there that no pattern recognises
  // fails here.
  const text = engineErrorText(new EngineError('', 403, 'not_allowed'));
  expect(getNoticeTone(text)).toBe('error');
});

// The window is 1200 px high, which limits the position to 400. The sums are 40 + 0 + 10 = 50 and
// 40 + 42 + 10 = 92, while 910 is cut to 400 and -10 is raised to 12.
it.each([
  [40, 0, 50],
  [40, 42, 92],
  [900, 0, 400],
  [-20, 0, 12],
])(
  'below a heading that ends at %i, with tabs of %i px, a notice is placed at %i',
  (bottom, tabs, top) => {
    const heading = document.createElement('header');
    // jsdom does no layout and reports a height of 0, for which getNoticeTop() returns null.
    heading.getBoundingClientRect = () => new DOMRect(0, bottom - 40, 100, 40);
    heading.style.marginBottom = `${tabs}px`;
    document.body.replaceChildren(heading);
    expect(getNoticeTop(heading, 1200)).toBe(top);
    expect(getNoticeTop(null, 1200)).toBeNull();
    heading.remove();
  },
);
