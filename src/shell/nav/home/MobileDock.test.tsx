/*
 * Checks the inbox button of `MobileDock` at the limits of its badge, with a small store in place
 * of the full workspace store.
 */
import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { createStore } from '../../../engine/store';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../stores/types';
import { MobileDock } from './MobileDock';

// At 0 there is no badge, and 99 is the last number shown in full. From 100 the badge is
// shortened, but the accessible name keeps the exact count.
it.each([
  [0, 'Inbox', undefined],
  [99, 'Inbox, 99 unread', '99'],
  [100, 'Inbox, 100 unread', '99+'],
])('labels the inbox button for %s new items', (count, name, badge) => {
  const nothing = () => {};
  const workspaceStore = createStore({ inboxCount: count }) as unknown as WorkspaceStore;
  const dock = (
    <MobileDock
      query=""
      onQuery={nothing}
      onAllBots={nothing}
      onSearchEverywhere={nothing}
      onOpenInbox={nothing}
    />
  );
  render(inWorkspace(dock, { workspaceStore }));
  const inbox = screen.getByRole('button', { name });
  expect(inbox.querySelector('.mv4-badge')?.textContent).toBe(badge);
  // The dock was given no `onOpenAutomations`, so that button must be absent.
  expect(screen.queryByRole('button', { name: 'Automations' })).toBeNull();
});
