// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { claimPartnerImpression } from './partnerImpression';

const now = Date.UTC(2026, 0, 10);
const DAY = 24 * 3600_000;

beforeEach(() => {
  localStorage.clear();
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
});

afterEach(() => {
  vi.unstubAllEnvs();
});

it('shows a partner card at most once in seven days', async () => {
  const claims = [0, 6 * DAY, 7 * DAY, 6 * DAY];
  const granted: boolean[] = [];
  for (const after of claims) granted.push(await claimPartnerImpression('a', now + after));
  // The last call finds a stored time in the future, which must not block the card.
  expect(granted).toEqual([true, false, true, true]);
});
