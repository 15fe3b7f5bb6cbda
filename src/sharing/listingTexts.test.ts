// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest';
import { applyLanguage } from '../i18n/translate';
import { localizeListing } from './listingTexts';

afterEach(() => applyLanguage('en'));

const listing = {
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
};

it('shows a listing in the language of its reader', () => {
  expect(localizeListing(listing)).toMatchObject({
    title: 'Travel & Tax Residency Architect',
    tagline: 'Own words',
    price_display_text: 'from 990₽/mo',
    featured_example: { prompt: 'Hello', answer: 'Yes' },
    examples: [{ prompt: 'Where to?', answer: '' }],
    rights_lines: ['Chat only', 'Chat only'],
    catalog_badge: 'New',
  });
  applyLanguage('ru');
  expect(localizeListing(listing)).toMatchObject({
    title: 'Архитектор поездок',
    price_display_text: 'от 990 ₽/мес',
    featured_example: { prompt: 'Привет', answer: 'Да' },
    catalog_badge: 'Новое',
  });
  expect(localizeListing({ title: 'Bare' })).toMatchObject({
    title: 'Bare',
    featured_example: null,
  });
});
