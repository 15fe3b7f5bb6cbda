/*
 * Checks how the biometrics adapter turns the plugin's answers into unlock results, and when it
 * asks the plugin at all. A mocked plugin gives the answers, so no phone is needed.
 */
import { expect, it, vi } from 'vitest';
import type { TolvaMobileNative } from '../nativePlatform';
import { createBiometricsAdapter } from './biometrics';

/**
 * Builds an adapter whose plugin resolves with the answer, or rejects if the answer is an Error.
 * The mock is returned too, so that a test can inspect its calls.
 */
const withFinger = (answer: object | Error) => {
  const authenticateBiometric = vi.fn(async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const plugin = { authenticateBiometric } as unknown as TolvaMobileNative;
  return { ...createBiometricsAdapter(plugin), authenticateBiometric };
};

// A success clears fallbackRequired whatever the plugin says. If the plugin leaves the flag out,
// only a cancelled prompt turns it off.
it.each([
  [
    { ok: true, fallbackRequired: true },
    { ok: true, fallbackRequired: false },
  ],
  [{ ok: false }, { ok: false, fallbackRequired: true }],
  [
    { ok: false, cancelled: true },
    { ok: false, fallbackRequired: false },
  ],
  [
    { ok: false, fallbackRequired: false },
    { ok: false, fallbackRequired: false },
  ],
  [new Error(), { ok: false, fallbackRequired: true, reason: 'biometric_unavailable' }],
])('reads the biometric result %o', async (answer, expected) => {
  expect(await withFinger(answer).unlockLocalScreen('')).toEqual(expected);
});

it('asks for biometrics only for a valid challenge, and never replaces the server check', async () => {
  const finger = withFinger({ ok: true });
  const ids = { challengeId: 'a', payloadSha256: 'b', userId: 'c', singleUseNonce: 'd' };
  const challenge = { ...ids, actionSummary: 'Send', expiresAt: Date.now() + 60_000 };
  // An expiry of exactly now is already too late, because the adapter wants one strictly in the
  // future.
  for (const bad of [null, { ...challenge, userId: '' }, { ...challenge, expiresAt: Date.now() }]) {
    const { status } = await finger.confirmC9Action(bad);
    expect(status).toBe('hold_missing_c9_contract');
  }
  expect(finger.authenticateBiometric).not.toHaveBeenCalled();
  expect(await finger.confirmC9Action(challenge)).toEqual({
    status: 'ui_unlocked_awaiting_server_c9',
    biometryVerified: true,
    substitutesServerC9: false,
  });
  expect(finger.authenticateBiometric).toHaveBeenCalledWith({ reason: 'Confirm action: Send' });
});
