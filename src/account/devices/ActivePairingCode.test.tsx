/*
 * Renders the pairing card with a fake engine and checks that its waiting message changes for good
 * once an unknown device appears.
 */
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { Device, PairingCode } from '../../engine/records/workspaceTypes';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { ActivePairingCode } from './ActivePairingCode';

afterEach(cleanup);

function show() {
  // The same id is in the engine and in knownIds, so the card starts out waiting.
  const known = { id: 'old' } as Device;
  const { state: engine, set } = fakeEngine({ devices: [known] });
  const code = { id: 'c', code: 'ABCD', expiresAt: 0 } as PairingCode;
  const offer = { code, isAdmin: false, knownIds: ['old'] };
  const card = (
    <ActivePairingCode
      issued={offer}
      link={null}
      isBusy={false}
      onRevoke={vi.fn()}
      onProblem={vi.fn()}
    />
  );
  render(inWorkspace(card, { engine }));
  // Replaces the whole device list of the engine; act lets the card render again before the next
  // check.
  const list = (...ids: string[]) =>
    act(() => set({ devices: ids.map((id) => ({ id }) as Device) }));
  return { list, said: () => document.querySelector('p[role=status]')?.textContent };
}

it('stops waiting once the code is used, even if the device disconnects again', () => {
  const { list, said } = show();
  expect(said()).toBe('Waiting for the phone…');
  list('old', 'phone');
  expect(said()).toBe('Phone connected');
  // The phone is gone from the list again, yet the message must not return to waiting.
  list('old');
  expect(said()).toBe('Phone connected');
});
