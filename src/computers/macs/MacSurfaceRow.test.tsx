/*
 * Checks which Mac, status and action the surface row shows for a given list, and that the header
 * chip agrees with it. The lists go through the real normalizeMacDevice, so a test names only the
 * fields it cares about.
 */
import { cleanup, render, screen, within } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { MacHeaderChip } from './MacHeaderChip';
import { MacSurfaceRow } from './MacSurfaceRow';
import { type ConnectedMacsResult, normalizeMacDevice } from './macDevicesApi';

afterEach(cleanup);

/**
 * Macs get the ids m0, m1 and so on unless they bring their own. An entry that normalizes to null
 * or undefined is dropped, since flatMap flattens the empty array.
 */
const listOf = (...macs: object[]): ConnectedMacsResult => ({
  source: 'tenant',
  error: null,
  computers: macs.flatMap((mac, index) => normalizeMacDevice({ id: `m${index}`, ...mac }) ?? []),
});

it.each([
  ['online', {}, 'Work on this Mac'],
  ['online', { macSelected: true }, null],
  ['online', { onUseMac: undefined }, null],
  ['paused', { macSelected: true }, 'Switch to “Cloud Browser”'],
  ['offline', {}, 'Switch to “Cloud Browser”'],
  ['offline', { cloudBrowserSelected: true }, null],
  ['offline', { cloudBrowserSelected: true, macSelected: true }, 'Switch to “Cloud Browser”'],
])('offers only the possible action for a Mac that is %s, with %j', (state, props, button) => {
  const mac = { label: 'Study', online: state !== 'offline', paused: state === 'paused' };
  // The props of a case are spread after these, so { onUseMac: undefined } really removes the
  // handler.
  const usual = {
    busy: false,
    cloudBrowserSelected: false,
    onFallback: vi.fn(),
    onUseMac: vi.fn(),
  };
  // The offline Mac comes first, so the online and paused cases fail if the row simply takes the
  // first entry.
  const list = listOf({ label: 'Away' }, mac);
  render(inWorkspace(<MacSurfaceRow list={list} {...usual} {...props} />));
  const row = screen.getByRole('group', { name: /^(Study|Away) · / });
  expect(row.dataset.macSurfaceRowR17).toBe(state);
  // Compares all buttons in the row, so an extra one fails the test too.
  expect(
    within(row)
      .queryAllByRole('button')
      .map((one) => one.textContent),
  ).toEqual(button ? [button] : []);
});

it('shows "Not connected" without a Mac, and nothing if Macs are not supported', () => {
  const row = { busy: false, cloudBrowserSelected: false, onFallback: vi.fn() };
  // Returns the container of its own render, because earlier renders stay in the document until
  // cleanup.
  const show = (list: ConnectedMacsResult) =>
    render(
      inWorkspace(
        <>
          <MacSurfaceRow list={list} {...row} />
          <MacHeaderChip list={list} />
        </>,
      ),
    ).container;
  expect(show({ ...listOf(), source: 'unavailable' }).textContent).toBe('');
  expect(show(listOf()).textContent).toMatch(/^My MacNot connected/);
  const lastSeenAt = Date.UTC(2026, 4, 7);
  show(listOf({ label: 'Study', lastSeenAt, sleepDetectLagSec: 40 }));
  expect(screen.getByTitle('Mac sleep is detected within 40 s.').textContent).toBe(
    'Study · Offline',
  );
});
