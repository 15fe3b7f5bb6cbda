import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { Device } from '../../engine/records/workspaceTypes';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { PhoneDevicesScreen } from './PhoneDevicesScreen';

afterEach(cleanup);

it('stays at a device that could not be put out, and says why', async () => {
  const device = { id: 'tablet', label: 'Tablet', scopes: [] as string[] } as Device;
  const { state: engine } = fakeEngine({ devices: [device], sectionErrors: {} });
  const onRevoke = vi.fn(async () => false);
  const tabs = { target: 'mac', defaultTab: 'phone', server: null } as const;
  const parts = { hostSetup: null, footer: null, computers: null, deviceBusy: null };
  render(
    inWorkspace(
      <PhoneDevicesScreen {...parts} error="Not now" onRevoke={onRevoke} tabsR17={tabs} />,
      { engine },
    ),
  );
  const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));
  press(/^Sign-in sessions/);
  press(/^Tablet/);
  press('Disconnect device');
  await act(async () => press('Disconnect device'));
  expect(onRevoke).toHaveBeenCalledWith(device);
  expect(screen.getByRole('button', { name: 'Cancel' })).toBeTruthy();
  expect(screen.getAllByText('Not now').some((text) => !text.closest('[hidden]'))).toBe(true);
});
