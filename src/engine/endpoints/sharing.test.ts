// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { stubFetch } from '../client/testing/stubFetch';
import { SharingApi } from './sharing';

it.each([
  ['an empty search', () => SharingApi.listings('', 0, 50), '?offset=0&limit=50&lang=en'],
  [
    'a search for two words',
    () => SharingApi.listings('tax help'),
    '?q=tax+help&offset=0&limit=24&lang=en',
  ],
  ['a listing ID with special characters', () => SharingApi.listing('a/b c'), '/a%2Fb%20c?lang=en'],
])('requests the right showcase URL for %s', async (_, ask, path) => {
  const sent = stubFetch({});
  await ask();
  expect(sent[0]?.path).toBe(`/api/marketplace/listings${path}`);
});

it('uses a new idempotency key for each top-up', async () => {
  const sent = stubFetch({});
  await SharingApi.topUp('i/1', 5);
  await SharingApi.topUp('i/1', 5);
  expect(sent[0]).toMatchObject({
    path: '/api/bot-invites/i%2F1/top-up',
    body: { delta_cap_amount: 5, idempotency_key: expect.any(String) },
  });
  const keys = sent.map(({ body }) => (body as { idempotency_key: string }).idempotency_key);
  expect(new Set(keys).size).toBe(2);
});

it('reads the sponsorship fields of a redemption without overwriting top-level ones', async () => {
  const sponsorship = { grant_id: 'nested', lease_id: 'l', unknown: 1 };
  stubFetch({ body: { ok: true, grant_id: null, sponsorship } });
  const answer = await SharingApi.redeem({ code: 'TLV-AB12-CD', claim_id: 'clm_1' });
  expect(answer).toMatchObject({ grantId: null, leaseId: 'l' });
});
