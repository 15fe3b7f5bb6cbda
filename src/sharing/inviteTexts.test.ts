// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it } from 'vitest';
import { normalizeCatalogTexts } from '../engine/records/catalogText';
import { normalizeInvitation } from '../engine/records/invitation';
import { applyLanguage } from '../i18n/translate';
import { localizeCatalogText, localizeExamples } from './catalogTexts';
import {
  computerAccessLabel,
  dedupeRepeatedWords,
  inviterName,
  localizeInvite,
  localizeRightsLine,
} from './inviteTexts';

// The chosen language outlives a test, so both hooks reset it. Otherwise the Russian test could
// change the texts that later tests expect.
beforeEach(() => applyLanguage('en'));
afterEach(() => applyLanguage('en'));

// The second column is a cap that overrides the text: 50 turns "limit $20" into "limit $50", and
// 10 turns even "no limit" into an amount. Without a cap the amount in the text stays, except that
// zero dollars become the free start. Parts that match no known phrase stay as written.
it.each<[string, number | undefined, string]>([
  ['С ботом · чистый чат · лимит $20', undefined, 'With the bot · clean chat · limit $20'],
  ['limit $20', 50, 'limit $50'],
  ['$0 cap', undefined, 'Free start'],
  ['no limit', 10, 'limit $10'],
  ['no limit', undefined, 'no limit'],
  ['limit 5000 tokens', undefined, 'limit 5000 tokens'],
  ['Chat · Something of its own', undefined, 'Chat · Something of its own'],
  ['This computer · access off', undefined, 'Cloud mode · no access to your computer'],
  ['Этот Mac · браузер, файлы', undefined, 'Your computer · browser, files'],
  ['This computer · Только чат', undefined, 'Your computer · Chat only'],
])('shows the invitation line "%s" with the cap %s as "%s"', (line, cap, shown) => {
  expect(localizeRightsLine(line, cap)).toBe(shown);
});

it('shows invitation texts in Russian when the language is Russian', () => {
  applyLanguage('ru');
  expect(localizeRightsLine('With the bot · Chat')).toBe('С ботом · Чат');
  expect(localizeCatalogText('от 990 ₽/мес')).toBe('от 990 ₽/мес');
  // The entry 7 is neither a text nor an object with texts, so it is dropped and two lines remain.
  const lines = normalizeCatalogTexts([{ prompt_en: 'Hello', prompt_ru: 'Привет' }, 'Ещё', 7]);
  expect(localizeExamples(lines)).toEqual(['Привет', 'Ещё']);
});

it('translates prices, drops generic inviter names and removes repeated words', () => {
  expect(localizeCatalogText('от 990 ₽/мес')).toBe('from 990₽/mo');
  expect([' Anna ', 'Invitation', ''].map(inviterName)).toEqual(['Anna', null, null]);
  // The mixed-case spelling replaces "TAX", and splitting on whitespace also removes the double
  // space.
  expect(dedupeRepeatedWords('TAX Tax  assistant')).toBe('Tax assistant');
});

it('prefers the computer access of the redemption over the text of the invitation', () => {
  const off = 'This computer · access off';
  expect(computerAccessLabel(false, 'This computer · browser, files')).toContain('no access');
  // "access off" translates to the same label as a refusal, so an allowed computer shows the offer
  // to connect instead.
  expect(computerAccessLabel(true, off)).toBe('Your computer · connect in 1 click');
  expect(computerAccessLabel(true, 'This computer · browser only')).toContain('browser only');
});

it('reads an invitation with almost all fields missing', () => {
  // A summary that is not a list gives no lines, and a missing call to action gives undefined
  // instead of an empty text.
  expect(
    localizeInvite(normalizeInvitation({ bot_name: 'Scout', summary_lines: 'nothing' })),
  ).toEqual({
    botName: 'Scout',
    inviter: null,
    lines: [],
    cta: undefined,
  });
});
