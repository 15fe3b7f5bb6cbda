/*
 * Takes one mounted hook through a request, a repeated request, a refusal, a new request and a
 * second refusal, with the network call replaced by a spy. Each step builds on the state left by
 * the one before, so their order matters.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { SharingApi } from '../../engine/endpoints/sharing';
import { normalizeLease } from '../../engine/records/lease';
import { useAccessRequest } from './useAccessRequest';

it('sends the author one request per problem, and allows another after a refusal', async () => {
  const request = vi.spyOn(SharingApi, 'requestAccess').mockResolvedValue('');
  const lease = normalizeLease({ listing_id: 'l' });
  const { result, rerender } = renderHook(
    ({ refused }: { refused?: string }) => useAccessRequest(lease, 'used up', refused),
    { initialProps: {} },
  );
  const state = () => [result.current.hasAsked, result.current.isRefused];
  const ask = () => act(() => result.current.ask('topup'));
  expect(state()).toEqual([false, false]);
  await ask();
  await ask();
  expect(state()).toEqual([true, false]);
  rerender({ refused: 'one' });
  expect(state()).toEqual([false, true]);
  await ask();
  expect(state()).toEqual([true, false]);
  // The new request is open, so the engine no longer reports a refusal.
  rerender({});
  // The second request remembered "one". A missing refusal is not a new one, so the request still
  // counts as open.
  expect(state()).toEqual([true, false]);
  rerender({ refused: 'two' });
  expect(state()).toEqual([false, true]);
  // `ask` ran three times, but the repeat returned early.
  expect(request).toHaveBeenCalledTimes(2);
});
