/*
 * Renders the profile button and the account dialog inside a workspace with fake engine state and
 * checks what appears on the page. One test opens the menu by mouse, picks an entry, then opens
 * and closes it by keyboard. The other renders the same dialog for two kinds of session and
 * compares the result.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { Session } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { AccountDialog } from './AccountDialog';
import { ProfileMenu } from './ProfileMenu';

const signedIn: Session = { kind: 'session', id: 's', label: 'Anna', scopes: [], expiresAt: 0 };
const engineOf = (session: Session) =>
  fakeEngine({ bots: [], instances: [], localQueue: [], session, cloudSession: null }).state;

it('opens the session menu with the right mouse button or Shift+F10', () => {
  // Opening the menu calls both loaders, so the store needs them besides its state. The cast lets
  // this partial object stand where the full store type is expected.
  const settingsStore = Object.assign(createStore({ planUsage: null, planError: null }), {
    loadPlanUsage: vi.fn(),
    loadCaps: vi.fn(),
  }) as never;
  const onOpenProfile = vi.fn();
  const callbacks = { onOpenProfile };
  render(
    inWorkspace(<ProfileMenu />, {
      engine: engineOf(signedIn),
      settingsStore,
      callbacks,
    }),
  );
  const button = screen.getByRole('button', { name: 'Profile' });
  // A function, because the popover is mounted and removed during the test and each check needs a
  // fresh query.
  const popover = () => screen.queryByRole('dialog', { name: 'Profile and session' });
  // `fireEvent` returns false when a handler cancelled the event, so this proves that the
  // browser's own menu stays closed.
  expect(fireEvent.contextMenu(button)).toBe(false);
  expect(popover()?.textContent).toContain('Anna');
  fireEvent.click(screen.getByRole('button', { name: 'Team map' }));
  // Comparing the whole call list also catches a second call or an extra argument.
  expect(onOpenProfile.mock.calls).toEqual([['team']]);
  expect(popover()).toBeNull();
  fireEvent.keyDown(button, { key: 'F10', shiftKey: true });
  expect(popover()).not.toBeNull();
  fireEvent.keyDown(button, { key: 'F10', shiftKey: true });
  expect(popover()).toBeNull();
});

it('offers to sign out only in a signed-in session', () => {
  const dialog = <AccountDialog onClose={() => {}} />;
  const { unmount } = render(inWorkspace(dialog, { engine: engineOf(signedIn) }));
  expect(screen.queryByRole('button', { name: 'Sign out' })).not.toBeNull();
  // Without this the first dialog would stay in the document, and its button would be found by the
  // last query.
  unmount();
  render(inWorkspace(dialog, { engine: engineOf({ kind: 'loopback', scopes: [] }) }));
  expect(screen.queryByRole('button', { name: 'Sign out' })).toBeNull();
});
