// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { loadAnnouncements, normalizeAnnouncement, parseAnnouncements } from './feed';

/**
 * A fixed time lets the cases below hit the exact limits of the display period.
 */
const now = Date.UTC(2026, 0, 10);

beforeEach(() => {
  localStorage.clear();
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
});

afterEach(() => {
  vi.unstubAllEnvs();
});

/**
 * Has no channel field on purpose: the prefix 'tolva-prod-' of the id is what makes it a product
 * card.
 */
const card = { id: 'tolva-prod-1', title: 'News', bullets: ['One'] };

// Each change is laid over the valid card, so one field decides the result. The start is inclusive
// and the end exclusive, hence a card that ends exactly now is hidden.
it.each([
  ['with all required fields', {}, true],
  ['that starts later', { startsAt: now + 1 }, false],
  ['that ends now', { endsAt: now }, false],
  ['without a channel', { id: 'other' }, false],
  ['with a named channel', { id: 'other', type: 'tip' }, true],
  ['with HTML markup', { bullets: ['<b>One</b>'] }, false],
  ['with a script address', { title: 'javascript : x' }, false],
  ['only in an unsupported language', { title: { de: 'Neu' } }, false],
])('decides whether to show an announcement card %s', (_, change, isShown) => {
  expect(normalizeAnnouncement({ ...card, ...change }, now) !== null).toBe(isShown);
});

it('sorts announcements by date, removes duplicates and drops unsafe links', () => {
  // The second entry repeats the first id and has to disappear. Lacking a start time it would
  // count as starting now and be sorted to the top.
  const list = [
    { ...card, startsAt: 1, url: 'http://a.test' },
    { ...card, title: 'Again' },
    { ...card, id: 'tolva-sec-1', startsAt: 2, url: 'https://a.test' },
  ];
  // The http link becomes null but its card stays. The https link gains a slash because the URL
  // parser normalizes it.
  expect(parseAnnouncements({ items: list }, now)).toMatchObject([
    { id: 'tolva-sec-1', channel: 'security', url: 'https://a.test/' },
    { id: 'tolva-prod-1', title: 'News', url: null },
  ]);
});

it('loads both announcement sources independently, and prefers the engine', async () => {
  // Both sources send the same id, so only one title can remain. The bodies also cover two
  // accepted shapes, a bare array and an object with cards.
  stubFetch({ body: [card] }, { body: { cards: [{ ...card, title: 'Old' }] } });
  expect(await loadAnnouncements()).toMatchObject({ cards: [{ title: 'News' }], errors: [] });
  stubFetch({ status: 503 }, { body: [card] });
  expect(await loadAnnouncements()).toMatchObject({
    cards: [{ title: 'News' }],
    errors: ['Announcements HTTP 503'],
  });
});
