// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createHapticsAdapter } from './haptics';

it('vibrates only if the user setting and the reduced-motion setting allow it', async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  const impact = vi.fn(async () => {});
  // Both effects share one mock, and each new adapter reads the stored setting again.
  const create = () => createHapticsAdapter({ impact, notify: impact });
  const haptics = create();
  // Case matters, so 'HEAVY' is unknown and becomes 'light'.
  await haptics.impact('HEAVY');
  expect(impact).toHaveBeenLastCalledWith('light');
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  await haptics.impact('heavy');
  haptics.setEnabled(false);
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  // With motion allowed again, only the stored setting can stop this new adapter.
  await create().impact('heavy');
  expect(impact).toHaveBeenCalledOnce();
});
