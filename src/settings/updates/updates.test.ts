// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { loadAnnouncements, normalizeAnnouncement, parseAnnouncements } from './feed';
import { fetchJsonCapped } from './fetchJsonCapped';
import { claimPartnerImpression } from './partnerImpression';
import { fetchUpdateStatus, normalizeUpdateStatus, safeUpdateLink } from './updateStatus';

/**
 * Month 0 is January, so this is 10 January 2026 in UTC. Passing this instant in keeps the date
 * cases independent of the real clock.
 */
const now = Date.UTC(2026, 0, 10);
const DAY = 24 * 3600_000;

// The installer link cases accept one absolute link because its host matches this variable.
// Storage is emptied so that no time stored by one test can affect the next.
beforeEach(() => {
  localStorage.clear();
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
});

afterEach(() => {
  vi.unstubAllEnvs();
});

// A critical severity alone marks an update as available while the phase stays unknown. Equal
// versions count as current only together with ok: true, and a latest version that isn't well
// formed gives no update even if it differs.
it.each([
  ['no fields', {}, 'unknown', false],
  ['only a critical severity', { severity: 'critical' }, 'unknown', true],
  ['the same version', { ok: true, currentVersion: '2', latestVersion: '2' }, 'current', false],
  [
    'the same version but no confirmation',
    { currentVersion: '2', latestVersion: '2' },
    'unknown',
    false,
  ],
  ['a newer version', { ok: true, currentVersion: '2', latestVersion: '3' }, 'available', true],
  [
    'an invalid latest version',
    { ok: true, currentVersion: '2', latestVersion: '<3>' },
    'unknown',
    false,
  ],
  ['a download in progress', { phase: 'downloading', progress: 140 }, 'downloading', true],
  ['a mandatory update policy', { policy: { severity: 'mandatory' } }, 'available', true],
])('reads the update status from a response with %s', (_, answer, phase, updateAvailable) => {
  expect(normalizeUpdateStatus(answer)).toMatchObject({ phase, updateAvailable });
});

// The stubbed answers are used in order. Status 426 must give a mandatory update even though its
// body is HTML and not JSON, while status 500 must reject.
it('requires an update when the engine responds with 426', async () => {
  stubFetch({ status: 426, body: '<html>' }, { status: 500 });
  expect(await fetchUpdateStatus()).toMatchObject({ severity: 'mandatory', phase: 'available' });
  await expect(fetchUpdateStatus()).rejects.toThrow('Update status HTTP 500');
});

// A relative path is resolved against the origin in the second argument. The port doesn't matter
// for the cloud host, but the scheme does: plain HTTP gives null even there. The last path has 1 +
// 2048 = 2049 characters and is refused for its length.
it.each([
  ['/updates/app.pkg', 'https://tolva.test/updates/app.pkg'],
  ['https://cloud.example:8443/app.pkg', 'https://cloud.example:8443/app.pkg'],
  ['http://cloud.example/app.pkg', null],
  ['https://elsewhere.test/app.pkg', null],
  ['javascript:alert(1)', null],
  [`/${'a'.repeat(2048)}`, null],
])('accepts the installer link %s only on a trusted HTTPS host', (link, safe) => {
  expect(safeUpdateLink(link, 'https://tolva.test')).toBe(safe);
});

const card = { id: 'tolva-prod-1', title: 'News', bullets: ['One'] };

// The end time is exclusive: a card with endsAt equal to now is already hidden. The base card
// needs no type because its id is enough to give a channel, while the id "other" needs one. The
// script case has a space before the colon, which must not let it through.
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

// The newest start comes first, so the card with startsAt 2 leads. Of the two cards with the same
// id the first stays and "Again" is dropped. A plain HTTP link costs a card its link, not its
// place in the list.
it('sorts announcements by date, removes duplicates and drops unsafe links', () => {
  const list = [
    { ...card, startsAt: 1, url: 'http://a.test' },
    { ...card, title: 'Again' },
    { ...card, id: 'tolva-sec-1', startsAt: 2, url: 'https://a.test' },
  ];
  expect(parseAnnouncements({ items: list }, now)).toMatchObject([
    { id: 'tolva-sec-1', channel: 'security', url: 'https://a.test/' },
    { id: 'tolva-prod-1', title: 'News', url: null },
  ]);
});

// Both answers carry the same card id, so the title shows which source won. In the second round
// the 503 is reported in errors, yet the card from the other source is still returned.
it('loads both announcement sources independently, and prefers the engine', async () => {
  stubFetch({ body: [card] }, { body: { cards: [{ ...card, title: 'Old' }] } });
  expect(await loadAnnouncements()).toMatchObject({ cards: [{ title: 'News' }], errors: [] });
  stubFetch({ status: 503 }, { body: [card] });
  expect(await loadAnnouncements()).toMatchObject({
    cards: [{ title: 'News' }],
    errors: ['Announcements HTTP 503'],
  });
});

// The limit counts bytes, not characters. The Cyrillic letter takes two bytes in UTF-8, so the
// first body has 2 × 127,999 + 2 quotes = 256,000 bytes and passes. The second has 255,999 + 2 =
// 256,001 and fails.
it('rejects a response that is too large', async () => {
  stubFetch(
    { body: JSON.stringify('я'.repeat(127_999)) },
    { body: JSON.stringify('a'.repeat(255_999)) },
  );
  expect((await fetchJsonCapped('/feed')).ok).toBe(true);
  await expect(fetchJsonCapped('/feed')).rejects.toThrow('too large');
});

// Day 6 is refused and day 7 is granted, so exactly seven days are enough. It also shows that a
// refused claim doesn't restart the period, since day 7 is just one day after the refusal. The
// claims run one after another because each depends on the time stored before it.
it('shows a partner card at most once in seven days', async () => {
  const claims = [0, 6 * DAY, 7 * DAY, 6 * DAY];
  const granted: boolean[] = [];
  for (const after of claims) granted.push(await claimPartnerImpression('a', now + after));
  // The last call finds a stored time in the future, which must not block the card.
  expect(granted).toEqual([true, false, true, true]);
});
