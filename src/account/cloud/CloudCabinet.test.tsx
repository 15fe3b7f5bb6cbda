// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import type { CloudAccountSession, TenantStatus } from '../../engine/records/types';
import { I18nProvider } from '../../i18n/I18nProvider';
import { CloudCabinet } from './CloudCabinet';

// The fake timers of the first test would otherwise stay on and stall the later ones.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * The spies fix the outcomes: a recheck succeeds and signing out fails. The last test relies on
 * that failure to see the alert.
 */
function show(tenantStatus: TenantStatus) {
  const recheck = vi.fn(async () => true);
  const onSignOut = vi.fn(async () => false);
  const session = { kind: 'cloud_account', emailMasked: null, tenantStatus } as CloudAccountSession;
  render(
    <I18nProvider>
      <CloudCabinet session={session} recheck={recheck} onSignOut={onSignOut} />
    </I18nProvider>,
  );
  return { recheck, onSignOut };
}
/**
 * Takes the last button if several share the name. The async `act` lets the promises started by
 * the click settle before the test goes on.
 */
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getAllByRole('button', { name }).at(-1) as HTMLElement));

it.each<[TenantStatus, number]>([
  ['provisioning', 3],
  ['none', 0],
  ['error', 0],
])(
  'checks the status repeatedly only while the workspace is being prepared: %s',
  (status, times) => {
    vi.useFakeTimers();
    const { recheck } = show(status);
    // Three calls in 9.5 seconds fit a check every three seconds: at 3, 6 and 9. The other two
    // states must cause none.
    vi.advanceTimersByTime(9500);
    expect(recheck).toHaveBeenCalledTimes(times);
  },
);

it('distinguishes a failed launch from one that takes longer', async () => {
  // One answer for each press: the 503 shows the alert, and the successful one replaces it with
  // the message that the workspace is not ready yet.
  stubFetch({ status: 503 }, {});
  const { recheck } = show('error');
  await press('Retry launch');
  expect(screen.getByRole('alert').textContent).toContain("didn't start");
  expect(recheck).not.toHaveBeenCalled();
  await press('Retry launch');
  expect(screen.getByText(/^Not ready yet/)).toBeTruthy();
  expect(screen.queryByRole('alert')).toBeNull();
});

it('with a revoked invite, offers only to log out, and reports if that fails', async () => {
  const { onSignOut } = show('revoked');
  // The pattern covers the buttons for both launching and checking readiness.
  expect(screen.queryByRole('button', { name: /launch|readiness/ })).toBeNull();
  await press('Log out');
  expect(onSignOut).toHaveBeenCalledOnce();
  expect(screen.getByRole('alert').textContent).toContain("Couldn't sign out");
});
