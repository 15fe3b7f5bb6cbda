/*
 * Renders the whole computers page against a fake engine and a stubbed `fetch`, and checks what
 * happens when it is opened with the cloud anchor. The tests steer the page through the shared
 * `offers` and `computers`, which the stub reads when it answers. The stubbed provisioning request
 * changes `computers`, so a later list contains the new computer.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { setPendingSettingsAnchor } from '../picker/settingsAnchor';
import { ComputersSettings } from './ComputersSettings';

/**
 * Looks the element up on each call, because the section is rendered differently once a cloud
 * computer exists.
 */
const cloud = () => document.getElementById('settings-tolva-cloud-83');
let computers: object[];
let offers: string[];
const show = () => {
  const { state } = fakeEngine({ bots: [], devices: [], surfaceStatus: null });
  const { api, method } = fakeClient();
  method('getDesktopAddress').mockResolvedValue(null);
  Object.assign(state, { api, loadSection: vi.fn() });
  render(inWorkspace(<ComputersSettings />, { engine: state }));
};

beforeEach(() => {
  computers = [];
  offers = ['cloud_computer'];
  // Scrolling and `ResizeObserver` are stubbed because a simulated DOM may not implement them.
  HTMLElement.prototype.scrollIntoView = vi.fn();
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  vi.stubGlobal('fetch', async (path: string) => {
    if (path === '/api/provisioner/provision') {
      // The computer is listed as booting although the provisioning answer says ready, so the page
      // has to follow a start that has not finished.
      computers = [{ computerId: 'c', type: 'cloud_computer', status: 'booting' }];
      return Response.json({ tenant: { tenantId: 'c', state: 'ready' } });
    }
    // Delays the response, so that it arrives after the page has rendered.
    await new Promise((resolve) => setTimeout(resolve, 50));
    return Response.json({ offers, computers });
  });
});
afterEach(cleanup);

it('focuses the cloud computer once it is loaded, and follows its start until it is ready', async () => {
  // Has to come before `show`, because the page takes the anchor when it mounts.
  setPendingSettingsAnchor('tolva-cloud');
  show();
  await waitFor(() => expect(document.activeElement).toBe(cloud()));
  await screen.findByRole('button', { name: 'Open Live Screen' });
  fireEvent.click(screen.getAllByRole('button', { name: 'Update' })[0] as HTMLElement);
  await waitFor(() => expect(document.querySelector('[data-t21-computer]')).toBeTruthy());
  expect(screen.getByRole('button', { name: 'Pick a ready-made setup' })).toBeTruthy();

  // A new mount has forgotten that a start was in progress. The listed computer is now enough to
  // replace the card with the hint, even while it is booting.
  cleanup();
  show();
  await waitFor(() => expect(cloud()?.textContent).toMatch(/already connected/));
});

it('starts no cloud computer where the engine has none, and still offers an own server', async () => {
  // Without the offer the anchor still moves the focus but starts nothing, so `computers` stays
  // empty.
  offers = [];
  setPendingSettingsAnchor('tolva-cloud');
  show();
  expect(document.querySelector('[data-cloud83-tolva]')).toBeNull();
  await waitFor(() => expect(document.activeElement).toBe(cloud()));
  expect(computers).toEqual([]);
  expect(cloud()?.querySelectorAll('button')).toHaveLength(1);
  expect(cloud()?.querySelector('[data-cloud83-byo]')).toBeTruthy();
});
