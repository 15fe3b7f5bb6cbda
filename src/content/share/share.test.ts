// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { SANDBOX_ORIGIN } from '../sandbox/sandboxOrigin';
import { findUnlistedShares, isActiveShare, mergeShareLists } from './mergeShareLists';
import { scanPersonalData } from './scanPersonalData';
import {
  type CanvasShareRecord,
  isValidPin,
  parseShareList,
  parseShareRecord,
  type ShareOptions,
} from './shareRecords';
import { createShareSession } from './shareSession';
import { openShareStore } from './shareStore';

const day = 86_400_000;
const now = Date.now();
/**
 * With an empty PIN, `hasPin` defaults to false, so a true value has to come from the response.
 * `24h` is 86,400 seconds, which makes the fallback expiry exactly `now + day`.
 */
const choices: ShareOptions = { ttl: '24h', brandMode: 'vantrel', pin: '' };
/**
 * Builds a stored link that expires in a day. It has no `status`, which counts as active, so a
 * test that needs another state passes it in `changes`.
 */
const link = (id: string, changes: Partial<CanvasShareRecord> = {}): CanvasShareRecord => ({
  id,
  url: '',
  expiresAt: now + day,
  createdAt: now,
  ttl: '24h',
  brandMode: 'tolva',
  hasPin: false,
  version: 1,
  ...changes,
});

// The first answer wraps the link in `share`, the others are flat. An unknown brand falls back to
// the chosen one, and an absent or past expiry is replaced by `now` plus the chosen lifetime.
test.each([
  [
    { share: { id: 'abc_-9', expiresAt: now + 5, hasPin: true } },
    { expiresAt: now + 5, hasPin: true },
  ],
  [
    { id: 'abcdef', brandMode: 'other' },
    { expiresAt: now + day, brandMode: 'vantrel' },
  ],
  [{ id: 'abcdef', expiresAt: new Date(now - 1).toISOString() }, { expiresAt: now + day }],
])('parses the new link from response %#', (answer, share) => {
  expect(parseShareRecord(answer, choices, 3, now)).toMatchObject({ version: 3, ...share });
});

test('rejects share records with an invalid ID or status', () => {
  // Five characters are one short of the minimum.
  expect(parseShareRecord({ id: 'abcde' }, choices, 1)).toBeNull();
  expect(parseShareRecord({ share: { id: '../../x' } }, choices, 1)).toBeNull();
  // A list that is not an array makes the whole response invalid, whereas a bad entry inside an
  // array is merely dropped.
  expect(parseShareList({ shares: {} })).toBeNull();
  const ids = parseShareList({
    shares: [
      { id: 'expired', status: 'active', expired: true },
      { id: 'revoked', status: 'revoked', expired: true },
      { id: 'unknown', status: 'paused' },
      { id: 'bad id!', status: 'active' },
      null,
    ],
  })?.map(({ id, status }) => [id, status]);
  // The `expired` flag overrides `active` but not `revoked`, which is tested first. An unknown
  // status, a malformed id and a null entry each remove only themselves.
  expect(ids).toEqual([
    ['expired', 'expired'],
    ['revoked', 'revoked'],
  ]);
});

test('updates the stored links with the status that the engine reports', () => {
  const known = parseShareList({
    shares: [
      { id: 'closed', status: 'revoked' },
      { id: 'passed', status: 'active', expiresAt: now - 1 },
      { id: 'back-again', status: 'active', hasPin: true },
      { id: 'elsewhere', status: 'active' },
    ],
  });
  // Every stored link starts as `missing`, so `back-again` shows that a link recovers once the
  // engine lists it again.
  const shares = ['closed', 'passed', 'back-again', 'gone-now'].map((id) =>
    link(id, { status: 'missing' }),
  );
  const merged = mergeShareLists(shares, known ?? [], now);
  expect(merged.map(({ status }) => status)).toEqual(['revoked', 'expired', 'active', 'missing']);
  expect(merged[0]).toMatchObject({ revoked: true, revokedAt: now });
  expect(merged.filter((share) => isActiveShare(share, now))).toMatchObject([
    { id: 'back-again', hasPin: true },
  ]);
  const listed = new Set(shares.map(({ id }) => id));
  expect(findUnlistedShares(known ?? [], listed)).toMatchObject([{ id: 'elsewhere' }]);
});

// The colour `#12345678` and the closed style block are removed before counting, so neither adds a
// phone number. `a@b` has no dot in its domain and is not an address.
test.each([
  ['write to anna.k+trip@mail.example.com or a@b', [1, 0, 0]],
  ['card 4111 1111 1111 1111, not 4111 1111 1111 1112', [0, 0, 1]],
  ['0000000000000000', [0, 0, 0]],
  // Counts as a card number, because phone numbers have fewer digits.
  ['+4111111111111111', [0, 0, 1]],
  ['+7 (495) 123-45-67', [0, 1, 0]],
  ['<STYLE>a{left:+74951234567px}</style > #12345678 <style>a@b.cc', [1, 0, 0]],
  ['x'.repeat(500_000), [0, 0, 0]],
  ['<style>'.repeat(50_000), [0, 0, 0]],
])('counts emails, phone numbers and card numbers in text %#', (html, [emails, phones, cards]) => {
  expect(scanPersonalData(html)).toEqual({ emails, phones, cards });
});

// An empty PIN is valid because it means no PIN. `пин5` has an allowed length but letters outside
// A-Z, and the last value has 13 characters where 12 are the maximum.
test.each([
  ['', true],
  ['abc', false],
  ['Abc4', true],
  ['пин5', false],
  ['1234567890123', false],
])('validates the PIN "%s"', (pin, isValid) => {
  expect(isValidPin(pin)).toBe(isValid);
});

/** Returns these responses to the next requests, in order. */
function mockResponses(...answers: [status: number, body: unknown][]) {
  // The caller gets this array before any request is made and sees it fill up later.
  const sent: unknown[] = [];
  vi.stubGlobal('fetch', async (path: string, init?: RequestInit) => {
    sent.push([path, init?.body && JSON.parse(String(init.body))]);
    // Once the answers run out, further requests get a 503, so an unexpected call fails instead of
    // hanging.
    const [status, body] = answers.shift() ?? [503, {}];
    return new Response(JSON.stringify(body), { status });
  });
  return sent;
}

const page = {
  artifactId: 'html-1',
  stateKey: 't:a',
  title: ' My\n trip ',
  version: 2,
  html: '<p>',
};
// Stored links outlive the store object that wrote them, so leftovers would otherwise show up in
// the next test.
beforeEach(() => localStorage.clear());

test('creates and revokes a link', async () => {
  // The order matters: creating takes the first answer and makes no list request when it succeeds,
  // while revoking takes the second and then syncs with the third.
  const sent = mockResponses(
    [200, { share: { id: 'link-1' } }],
    [200, { status: 'revoked' }],
    [
      200,
      {
        shares: [
          { id: 'link-1', status: 'revoked' },
          { id: 'other-1', status: 'active' },
        ],
      },
    ],
  );
  const session = createShareSession('t:a', 'me');
  session.view.set({ pin: 'Oslo7' });
  await session.create(page);
  // The title arrives with its whitespace collapsed, and the default `7d` becomes 7 × 86,400 =
  // 604,800 seconds.
  expect(sent[0]).toEqual([
    '/api/canvas/share',
    { ...page, title: 'My trip', ttl: '7d', ttlSeconds: 604_800, brandMode: 'tolva', pin: 'Oslo7' },
  ]);
  expect(session.view.get()).toMatchObject({ newLinkId: 'link-1', pin: '', isBusy: false });
  // The response says nothing about a PIN, so `hasPin` comes from the one that was sent, although
  // the view has already cleared it. A newly opened store proves that the link was saved for this
  // account.
  expect(openShareStore('me').read('t:a')).toMatchObject([{ id: 'link-1', hasPin: true }]);

  await session.revoke('link-1');
  // The notice survives the sync that ends `revoke`, because the sync does not touch messages.
  // `other-1` is active and not stored here, so it is unlisted.
  expect(session.view.get()).toMatchObject({
    newLinkId: null,
    notice: 'Ссылка отозвана',
    shares: [{ id: 'link-1', status: 'revoked' }],
    unlisted: [{ id: 'other-1' }],
  });
});

test('copies a link only on request', async () => {
  const writeText = vi.fn(async (_: string) => {});
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  const session = createShareSession('t:a', null);
  mockResponses([200, { id: 'link-1' }]);
  await session.create(page);
  expect(writeText).not.toHaveBeenCalled();
  expect(session.view.get()).toMatchObject({ newLinkId: 'link-1', copiedId: null });
  // The response has no `address`, so the link falls back to the sandbox origin.
  const url = `${SANDBOX_ORIGIN}/s/link-1`;
  await session.copy({ id: 'link-1', url });
  expect(writeText).toHaveBeenCalledExactlyOnceWith(url);
  expect(session.view.get().copiedId).toBe('link-1');
});

test.each([
  ['https://tolva.example', 'home', 'https://tolva.example/s/link-1', 'home'],
  ['javascript:alert(1)//', 'all', `${SANDBOX_ORIGIN}/s/link-1`, null],
])(
  'uses the link origin %s from the engine only if it is a web address',
  async (origin, audience, url, known) => {
    const address = { origin, audience };
    const status = { id: 'link-1', status: 'active' };
    mockResponses([200, { share: status, address }], [200, { shares: [status], address }]);
    const session = createShareSession('t:a', null);
    await session.create(page);
    expect(session.view.get().shares).toMatchObject([{ url }]);
    session.open();
    // `open` starts the sync without returning its promise, so the test has to poll for the
    // result.
    await vi.waitFor(() => expect(session.view.get().sync).toBe('ok'));
    expect(session.view.get()).toMatchObject({ audience: known, shares: [{ url }] });
  },
);

test('lists a link whose create response was lost', async () => {
  // 504 has no message of its own, so `create` shows the general error and then asks for the list.
  // A status with its own message, such as 413, skips that request.
  mockResponses([504, {}], [200, { shares: [{ id: 'made-anyway', status: 'active' }] }]);
  const session = createShareSession('t:a', null);
  await session.create(page);
  expect(session.view.get()).toMatchObject({
    error: 'Не удалось создать ссылку — попробуйте ещё раз.',
    shares: [],
    unlisted: [{ id: 'made-anyway' }],
  });
});

test('keeps a link that is created while the list is loading', async () => {
  let answerList = (_: Response) => {};
  // Only the create request has a body. The list request stays pending until the test calls
  // `answerList`.
  vi.stubGlobal('fetch', (_: string, init?: RequestInit) =>
    init?.body
      ? Promise.resolve(new Response(JSON.stringify({ share: { id: 'new-link' } })))
      : new Promise<Response>((resolve) => {
          answerList = resolve;
        }),
  );
  openShareStore(null).write('t:a', [link('gone')]);
  const session = createShareSession('t:a', null);
  // `open` records the stored ids synchronously, before the new link exists. This is how the sync
  // later tells the two links apart.
  const close = session.open();
  await session.create(page);
  answerList(new Response(JSON.stringify({ shares: [] })));
  await vi.waitFor(() => expect(session.view.get().sync).toBe('ok'));
  const { shares } = session.view.get();
  // The empty list marks `gone` as missing, but `new-link` was not among the recorded ids and is
  // kept unmerged.
  expect(shares.filter((share) => isActiveShare(share)).map(({ id }) => id)).toEqual(['new-link']);
  close();
});

test('shows an error when the engine leaves a link active on revoking', async () => {
  // A successful response that still says `active` counts as a failure; one without a status would
  // count as revoked. The 500 then makes the sync fail, which leaves the lists as they were.
  mockResponses([200, { status: 'active' }], [500, {}]);
  openShareStore(null).write('t:a', [link('link-1')]);
  const session = createShareSession('t:a', null);
  await session.revoke('link-1');
  expect(session.view.get()).toMatchObject({
    error: 'Не удалось отозвать ссылку — попробуйте ещё раз.',
    shares: [{ id: 'link-1' }],
    sync: 'failed',
  });
  expect(openShareStore(null).read('t:a')[0]?.revoked).toBeUndefined();
});

test('keeps the last 50 links of an app', () => {
  const store = openShareStore(null);
  for (let count = 0; count < 52; count += 1) store.append('t:a', link(`link-${count}`));
  store.append('t:b', link('link-b'));
  expect(store.read('t:a')).toHaveLength(50);
  // Appending `link-0` to `link-51` drops the two oldest, so the list starts at `link-2`.
  expect(store.read('t:a')[0]?.id).toBe('link-2');
  // The limit applies to each app, while the ids cover all apps: 50 + 1 = 51.
  expect(store.readIds().size).toBe(51);
});
