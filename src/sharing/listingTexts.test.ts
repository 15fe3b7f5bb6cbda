// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest';
import { normalizeListing } from '../engine/records/listing';
import { applyLanguage } from '../i18n/translate';
import { localizeListing } from './listingTexts';

// The language outlives a test, and the test below ends in Russian.
afterEach(() => applyLanguage('en'));

/**
 * Mixes texts with and without a translation. The empty example must vanish, and both rights lines
 * mean the same as the disclosure.
 */
const listing = normalizeListing({
  slug: 'travel-architect',
  title: 'Архитектор поездок',
  tagline: 'Own words',
  price_display_text: 'от 990 ₽/мес',
  disclosure_line: 'Chat only',
  rights_lines: ['Chat only', 'Только чат'],
  featured_example: { prompt_ru: 'Привет', prompt_en: 'Hello', outcome_ru: 'Да', result: 'Yes' },
  examples: [{}, { prompt: 'Where to?' }],
  badge_ru: 'Новое',
  badge: 'New',
});

it('shows a listing in the selected language', () => {
  // The tagline has no Cyrillic letters, so the owner's words win over the built-in English ones.
  // The disclosure is already among the translated rights, so it isn't added a third time.
  expect(localizeListing(listing)).toMatchObject({
    title: 'Travel & Tax Residency Architect',
    tagline: 'Own words',
    price: 'from 990₽/mo',
    featured: { prompt: 'Hello', answer: 'Yes' },
    examples: [{ prompt: 'Where to?', answer: '' }],
    rights: ['Chat only', 'Chat only'],
    status: 'New',
  });
  applyLanguage('ru');
  expect(localizeListing(listing)).toMatchObject({
    title: 'Архитектор поездок',
    price: 'от 990 ₽/мес',
    featured: { prompt: 'Привет', answer: 'Да' },
    status: 'Новое',
  });
  expect(localizeListing(normalizeListing({ title: 'Bare' }))).toMatchObject({
    title: 'Bare',
    featured: null,
  });
});
