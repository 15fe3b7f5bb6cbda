/*
 * Follows one path through the panel: setting up the authenticator fails and shows an alert, and
 * the retry button next to it reloads the panel and removes the alert.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { listPasskeys } from '../passkeys/listPasskeys';
import { PasskeysPanel } from './PasskeysPanel';
import { setupTotp } from './securityApi';

vi.mock('../passkeys/listPasskeys');
vi.mock('./securityApi');
afterEach(cleanup);

it('removes the error of a failed action when the user reloads the panel', async () => {
  const recovery2fa = { passkeyEnabled: false, totpAvailable: true, totpEnabled: false };
  const status = { ok: true, rpId: '', supported: true, items: [], recovery2fa };
  vi.mocked(listPasskeys).mockResolvedValue(status);
  vi.mocked(setupTotp).mockRejectedValue(new Error('down'));
  // The async `act` lets the mocked status settle before the first press, since the setup button
  // is rendered only once a status has loaded.
  await act(async () =>
    render(inWorkspace(<PasskeysPanel />, { engine: fakeEngine({}).state as never })),
  );
  const press = (name: string) =>
    act(async () => fireEvent.click(screen.getByRole('button', { name })));
  await press('Set up');
  expect(screen.getByRole('alert').textContent).toContain('did not complete');
  // Loading the status succeeds here, so the panel shows a single retry button, the one beside the
  // action's error, and the lookup by name stays unambiguous.
  await press('Retry');
  expect(screen.queryByRole('alert')).toBeNull();
});
