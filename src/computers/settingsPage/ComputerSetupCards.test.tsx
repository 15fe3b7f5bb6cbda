/*
 * Checks how the desktop app's session is picked from the device list and how the link that opens
 * the app is chosen.
 */
import { expect, it } from 'vitest';
import type { Device } from '../../engine/records/workspaceTypes';
import { findAppDevice, getAppLink } from './ComputerSetupCards';

it('finds the valid session of the desktop app among the devices', () => {
  const base = { scopes: [], lastSeenAt: 0, expiresAt: 0, current: false };
  const device = (id: string, fields: Partial<Device>): Device => ({
    ...base,
    id,
    label: id,
    ...fields,
  });
  // With the time set to 10, 'old' has expired at 5, 'page' is a browser and 'here' is the current
  // session. 'app' passes through its label in any letter case, and its `expiresAt` of 0 means no
  // expiry.
  const devices = [
    device('old', { platform: 'macOS', expiresAt: 5 }),
    device('page', { platform: 'macOS', browser: 'Safari' }),
    device('here', { label: 'Tolva.app', current: true }),
    device('app', { label: 'my TOLVA.APP' }),
  ];
  expect(findAppDevice(devices, 10)?.id).toBe('app');
});

it('opens only links to the desktop app', () => {
  const link = (tolvaConnectUrl: string | null) =>
    getAppLink({ code: 'a b', tolvaConnectUrl }, 'http://here:1');
  expect(link('tolva://connect?x=1')).toBe('tolva://connect?x=1');
  expect(link('https://elsewhere.example')).toBe(
    'tolva://connect?origin=http%3A%2F%2Fhere%3A1&code=a%20b',
  );
});
