/*
 * Checks the Macs section and the panel for this Mac as a user meets them: the real components are
 * rendered in a workspace, buttons are found by their English labels, and the outcome is read from
 * the page or from the spies. Two fakes stand in for the outside world, playApp for the desktop
 * app's global object and mockResponses for the server. Both must be in place before the code that
 * uses them runs, so each test sets them first, then loads the list or renders.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { ConnectedMacsSection } from './ConnectedMacsSection';
import { MacBridgeBanner } from './MacBridgeBanner';
import { loadConnectedMacs } from './macDevicesApi';
import { ThisMacPanel } from './ThisMacPanel';

// Unmounts what the test rendered, so that the next test's queries cannot match old buttons. It
// does not undo vi.stubGlobal, so a test that needs another value must stub it again.
afterEach(cleanup);

function playApp(status: object) {
  const app = {
    getStatus: vi.fn(async () => ({ deviceId: 'm', connected: true, ...status })),
    saveCredential: vi.fn(),
    setPermissions: vi.fn(),
    setKeepAwake: vi.fn(),
    pause: vi.fn(),
    resume: vi.fn(),
  };
  // The status given by the test is spread last, so it can override the defaults: { deviceId: null
  // } replaces 'm'.
  vi.stubGlobal('tolvaMacBridge', app);
  return app;
}

it('turns on a Mac that is off, without showing a banner', async () => {
  const app = playApp({});
  render(
    inWorkspace(
      <>
        <MacBridgeBanner />
        <ThisMacPanel />
      </>,
    ),
  );
  const press = await screen.findByRole('button', { name: 'Turn the Mac on' });
  expect(screen.getByRole<HTMLButtonElement>('switch', { name: 'View only' }).disabled).toBe(true);
  // The default status enables neither viewing nor control, and the banner returns null in that
  // case.
  expect(document.querySelector('[data-mac-banner-r17]')).toBeNull();
  fireEvent.click(press);
  // Comparing the whole list of calls also proves that there was one call with one argument.
  await waitFor(() =>
    expect(app.setPermissions.mock.calls).toEqual([[{ viewEnabled: true, controlEnabled: true }]]),
  );
});

it('shows an error when the Mac could not be stopped', async () => {
  const app = playApp({ viewEnabled: true, controlEnabled: true });
  app.pause.mockRejectedValue(new Error('stuck'));
  const onChanged = vi.fn();
  render(inWorkspace(<ThisMacPanel onChanged={onChanged} />));
  // The banner has a button with the same label, so this test renders the panel alone; findByRole
  // fails on two matches.
  fireEvent.click(await screen.findByRole('button', { name: 'Pause / Stop' }));
  expect((await screen.findByRole('alert')).textContent).toBe(
    'Couldn’t stop control — quit Tolva.app',
  );
  // The parent is told even though the stop failed, so it can read the state again.
  expect(onChanged).toHaveBeenCalledTimes(1);
});

/** Mocks the responses by path. All other paths return 404. */
function mockResponses(answers: Record<string, { status?: number; body?: object }>): void {
  vi.stubGlobal('fetch', async (path: string) => {
    // A listed path without a status counts as 200, and an unlisted one gives 404 with the body
    // {}.
    const { status = 200, body = {} } = answers[path] ?? { status: 404 };
    return new Response(JSON.stringify(body), { status });
  });
}

it('keeps a Mac in the list when disconnecting it fails', async () => {
  mockResponses({
    '/api/tolva-devices/computers': { body: [{ id: 'a', label: 'Study' }] },
    '/api/cloud-auth/mac-bridge/devices/a/revoke': { status: 500, body: { code: 'busy' } },
  });
  await loadConnectedMacs(true);
  render(inWorkspace(<ConnectedMacsSection />));
  fireEvent.click(await screen.findByRole('button', { name: 'Disconnect computer' }));
  fireEvent.click(screen.getByRole('button', { name: 'Yes, disconnect' }));
  expect((await screen.findByRole('alert')).textContent).toBe(
    'Couldn’t disconnect the computer (busy). Nothing changed — try again later.',
  );
  expect(screen.getByText('Study')).toBeTruthy();
  // MacRows closes the question before it throws the error, so the row is back to its first button
  // while the alert is shown.
  expect(screen.queryByRole('button', { name: 'Yes, disconnect' })).toBeNull();
});

it('says that Macs are not enabled on the server, and still offers to find the bridge', async () => {
  playApp({ deviceId: null });
  mockResponses({});
  await loadConnectedMacs(true);
  render(inWorkspace(<ConnectedMacsSection />));
  expect(await screen.findByText(/isn’t enabled on this server yet/)).toBeTruthy();
  expect(screen.getByRole('button', { name: 'Find Tolva Bridge' })).toBeTruthy();
});
