/*
 * Renders the phone layout of the devices page with a fake engine and walks through it by button
 * names. The first test follows a failed disconnection from the session list into the details and
 * back; the second follows the button that leads to the pairing code, then checks the instructions
 * for a page opened by its network address.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import * as addresses from '../../engine/client/addresses';
import type { Device } from '../../engine/records/workspaceTypes';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { PhoneDevicesScreen } from './PhoneDevicesScreen';

afterEach(cleanup);

it('returns to the list and shows the error if a device could not be disconnected', async () => {
  const device = { id: 'tablet', label: 'Tablet', scopes: [] as string[] } as Device;
  // The session list reads `sectionErrors.devices`, so the object must exist even without errors.
  const { state: engine } = fakeEngine({ devices: [device], sectionErrors: {} });
  // Resolves instead of rejecting, as the screen expects; the failure reaches it through the
  // `error` prop.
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
  // The first press only asks for confirmation; this second one carries out the disconnection, and
  // `act` waits for the screen to return to the list.
  await act(async () => press('Disconnect device'));
  expect(onRevoke).toHaveBeenCalledWith(device);
  expect(document.querySelector('[data-device-detail-r13]')).toBeNull();
  // The message may also exist in hidden parts of the page, so at least one copy must lie outside
  // them.
  expect(screen.getAllByText('Not now').some((text) => !text.closest('[hidden]'))).toBe(true);
});

it('explains how to connect another phone, and links to the pairing code', () => {
  const { state: engine } = fakeEngine({ devices: [], sectionErrors: {} });
  // Starts on the computer tab, so the code is absent until the button switches tabs.
  const tabs = { target: 'mac', defaultTab: 'computer', server: null } as const;
  const parts = { footer: null, computers: null, deviceBusy: null, error: null };
  const show = () =>
    render(
      inWorkspace(
        <PhoneDevicesScreen
          {...parts}
          hostSetup="The code"
          onRevoke={async () => {}}
          tabsR17={tabs}
        />,
        { engine },
      ),
    );
  show();
  // Other devices cannot open the address of a page on the engine's own computer.
  expect(screen.getByText(/has to be on your home Wi‑Fi/)).toBeTruthy();
  expect(screen.queryByText('The code')).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Go to the code' }));
  expect(screen.getByText('The code').closest('[hidden]')).toBeNull();
  // Removes the first rendering, otherwise the queries below could match its leftovers.
  cleanup();

  // Replaces the loopback address with one in the local network, which changes the advice for the
  // other phone.
  vi.spyOn(addresses, 'engineLocation').mockReturnValue(
    new URL('http://192.168.0.7:18899') as never,
  );
  show();
  expect(screen.getByText(/^Open http:\/\/192\.168\.0\.7:18899 there.*same Wi‑Fi/)).toBeTruthy();
});
