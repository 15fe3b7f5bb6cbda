/*
 * Checks that a request for help outranks the status in the badge, and that each place is
 * summarized by its best usable computer. The records come from the same parser as engine
 * responses, so the unknown status "?" reaches the badge as "error".
 */
import { expect, it } from 'vitest';
import { computerStatusBadge, summarizeComputers } from './computerStatus';
import { readComputer, readComputers } from './testing/readComputers';

it('shows a request for help first, and offers an action for an inactive computer', () => {
  const badge = (entry: object) => computerStatusBadge(readComputer(entry));
  const asking = { status: 'sleeping', screen: { mode: 'HANDOVER_REQUESTED' } };
  expect(badge(asking)).toEqual({ text: 'Needs your help', tone: 'orange', pulse: true });
  expect(badge({ status: 'sleeping' }).action).toBe('wake');
  expect(badge({ status: 'offline' }).action).toBe('reconnect');
  expect(badge({ status: '?' }).action).toBe('recheck');
});

it('summarizes the best computer of each place', () => {
  const computers = readComputers(
    { status: 'sleeping' },
    { type: 'byo_vps', status: 'online', label: 'box' },
    { type: 'personal_bridge', status: 'sleeping' },
  );
  // The online server beats the sleeping cloud computer, while a sleeping personal bridge does not
  // count as local.
  expect(summarizeComputers({ computers })).toMatchObject({
    cloud: { text: 'Online', tone: 'green', label: 'box' },
    local: null,
    browser: null,
  });
});
