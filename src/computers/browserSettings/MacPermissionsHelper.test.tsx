import { cleanup, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { MacPermissionsHelper } from './MacPermissionsHelper';

afterEach(cleanup);
const show = () =>
  render(inWorkspace(<MacPermissionsHelper recheck={<button type="button">Again</button>} />));

it('shows manual steps if there is no desktop app', () => {
  const { container } = show();
  expect(container.querySelectorAll('[data-permissions-manual] li')).toHaveLength(3);
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByText('Again')).toBeTruthy();
});

it('opens the system settings only when requesting the permissions fails', async () => {
  const openSystemSettings = vi.fn();
  const requestMacPermissions = vi.fn();
  vi.stubGlobal('tolvaDesktop', { openSystemSettings, requestMacPermissions });
  show().unmount();
  await waitFor(() => expect(requestMacPermissions).toHaveBeenCalledTimes(1));
  expect(openSystemSettings).not.toHaveBeenCalled();

  requestMacPermissions.mockRejectedValue(new Error('no'));
  const { container } = show();
  expect(await screen.findByRole('status')).toBeTruthy();
  expect(openSystemSettings.mock.calls).toEqual([['accessibility']]);
  expect(container.querySelector('[data-perm-relaunch]')).toBeNull();
});

it('shows an error when the older desktop app cannot open the settings', async () => {
  const permOpenSettings = vi.fn().mockRejectedValueOnce(new Error('busy'));
  vi.stubGlobal('tolvaBridge', { permOpenSettings, relaunch: vi.fn() });
  show();
  expect(await screen.findByRole('alert')).toBeTruthy();
  expect(permOpenSettings).toHaveBeenCalledTimes(1);
});
