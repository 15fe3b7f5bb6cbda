import { expect, it } from 'vitest';
import rows from '../i18n/telegramPhrases.json';
import { linkTexts } from './link/useTelegramLink';

it('has an English translation of each link message', () => {
  const known = new Set(rows.map(([source]) => source));
  expect(Object.values(linkTexts).filter((text) => !known.has(text))).toEqual([]);
});
