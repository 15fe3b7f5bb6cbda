// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { claimDemos, pendingDemoClaims, saveDemoClaim } from './demoClaims';

beforeEach(() => sessionStorage.clear());

it('claims each demo of the tab once, skips a damaged record and keeps a failed claim', async () => {
  const claim = (id: string) => ({ demo_session_id: id, claim_token: `t-${id}`, slug: id });
  saveDemoClaim('a', claim('old'));
  // A listing holds one claim at a time: this overwrites "old", so just three valid records
  // remain.
  saveDemoClaim('a', claim('1'));
  // Not valid JSON. The record must be passed over without stopping the claims around it.
  sessionStorage.setItem('tolva_demo_claim_broken', '{');
  saveDemoClaim('b', claim('2'));
  saveDemoClaim('c', claim('3'));
  const claimed: string[] = [];
  vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
    const { demo_session_id } = JSON.parse(body);
    claimed.push(demo_session_id);
    // The 503 for demo 3 leaves its record in the storage, while 1 and 2 are removed.
    return Response.json({ imported_messages: 2 }, { status: demo_session_id === '3' ? 503 : 200 });
  });
  const refreshBots = vi.fn(async () => []);
  await claimDemos({ refreshBots });
  expect(claimed.sort()).toEqual(['1', '2', '3']);
  expect(refreshBots).toHaveBeenCalledOnce();
  expect(pendingDemoClaims().map(({ listingId }) => listingId)).toEqual(['c']);
  // With c alone left, no claim succeeds and the call rejects. The mixed result above did not.
  await expect(claimDemos({ refreshBots })).rejects.toThrow('ERR_UPSTREAM_UNAVAILABLE');
});
