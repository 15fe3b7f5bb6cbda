// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { SANDBOX_ORIGIN } from '../sandbox/sandboxOrigin';
import { isActiveShare } from './mergeShareLists';
import { createShareSession } from './shareSession';
import { openShareStore } from './shareStore';
import { createShare } from './testing/createShare';

/** Returns these responses to the next requests, in order. */
function mockResponses(...answers: [status: number, body: unknown][]) {
  // Holds each request as a path and its parsed body, in the order of sending. A request without a
  // body leaves undefined in the second place.
  const sent: unknown[] = [];
  vi.stubGlobal('fetch', async (path: string, init?: RequestInit) => {
    sent.push([path, init?.body && JSON.parse(String(init.body))]);
    // The default answer is a failure, so a sync that a test did not plan for ends as `failed`.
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

// Sessions read their links from storage when they are created, so this has to run before each
// test builds one.
beforeEach(() => localStorage.clear());

test('creates and revokes a link', async () => {
  // One answer per request: create, revoke, and the list that `revoke` loads at its end.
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
  expect(sent[0]).toEqual([
    '/api/canvas/share',
    { ...page, title: 'My trip', ttl: '7d', ttlSeconds: 604_800, brandMode: 'tolva', pin: 'Oslo7' },
  ]);
  // The PIN is cleared after a success, so that it does not carry over to the next link.
  expect(session.view.get()).toMatchObject({ newLinkId: 'link-1', pin: '', isBusy: false });
  expect(openShareStore('me').read('t:a')).toMatchObject([{ id: 'link-1', hasPin: true }]);

  await session.revoke('link-1');
  // The revoked link stays in `shares` with its new status, but is no longer presented as the new
  // link.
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
  // `create` sets `newLinkId` only; `copiedId` changes in `copy`, after the clipboard write has
  // succeeded.
  expect(session.view.get()).toMatchObject({ newLinkId: 'link-1', copiedId: null });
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
    // Both answers carry the address because the URL is built twice: from the create response, and
    // again from the list, whose URL replaces the stored one.
    mockResponses([200, { share: status, address }], [200, { shares: [status], address }]);
    const session = createShareSession('t:a', null);
    await session.create(page);
    expect(session.view.get().shares).toMatchObject([{ url }]);
    session.open();
    // The view starts as `loading` and creating a link does not change that, so `ok` can only come
    // from the sync that `open` started.
    await vi.waitFor(() => expect(session.view.get().sync).toBe('ok'));
    expect(session.view.get()).toMatchObject({ audience: known, shares: [{ url }] });
  },
);

test('lists a link whose create response was lost', async () => {
  mockResponses([504, {}], [200, { shares: [{ id: 'made-anyway', status: 'active' }] }]);
  const session = createShareSession('t:a', null);
  await session.create(page);
  // Nothing was stored for the failed creation, so the link appears as unlisted. The error stays
  // visible because the sync does not clear it.
  expect(session.view.get()).toMatchObject({
    error: 'Не удалось создать ссылку — попробуйте ещё раз.',
    shares: [],
    unlisted: [{ id: 'made-anyway' }],
  });
});

test('keeps a link that is created while the list is loading', async () => {
  let answerList = (_: Response) => {};
  // Answers the create request at once and holds back the list, which fixes the order of the two
  // responses.
  vi.stubGlobal('fetch', (_: string, init?: RequestInit) =>
    init?.body
      ? Promise.resolve(new Response(JSON.stringify({ share: { id: 'new-link' } })))
      : new Promise<Response>((resolve) => {
          answerList = resolve;
        }),
  );
  openShareStore(null).write('t:a', [createShare('gone')]);
  const session = createShareSession('t:a', null);
  // Has to come before `create`: the sync notes the stored ids at this point, and only links in
  // that snapshot are merged with the response.
  const close = session.open();
  await session.create(page);
  answerList(new Response(JSON.stringify({ shares: [] })));
  await vi.waitFor(() => expect(session.view.get().sync).toBe('ok'));
  const { shares } = session.view.get();
  // With a snapshot taken after the response, `new-link` would have been marked as missing like
  // `gone`.
  expect(shares.filter((share) => isActiveShare(share)).map(({ id }) => id)).toEqual(['new-link']);
  close();
});

test('shows an error when the engine leaves a link active on revoking', async () => {
  // The first answer is a success by its HTTP status but not by its body, and `revoke` requires
  // both. The second fails the sync that follows.
  mockResponses([200, { status: 'active' }], [500, {}]);
  openShareStore(null).write('t:a', [createShare('link-1')]);
  const session = createShareSession('t:a', null);
  await session.revoke('link-1');
  expect(session.view.get()).toMatchObject({
    error: 'Не удалось отозвать ссылку — попробуйте ещё раз.',
    shares: [{ id: 'link-1' }],
    sync: 'failed',
  });
  // The stored link must stay unrevoked, since the page can still be opened.
  expect(openShareStore(null).read('t:a')[0]?.revoked).toBeUndefined();
});
