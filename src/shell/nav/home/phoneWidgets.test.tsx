import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { createStore } from '../../../engine/store';
import { botCatalog, type CatalogBot, emptyCatalog } from '../../../sharing/privateBots/catalog';
import { makeCatalogBot } from '../../../sharing/privateBots/testing/makeCatalogBot';
import type { Rooms } from '../../screens/neighbours';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../stores/types';
import { HomeTools } from './HomeTools';
import { LockedItems } from './LockedItems';
import { MobileDock } from './MobileDock';
import { ScopeSwitch } from './ScopeSwitch';

const show = (page: ReactElement, workspaceStore?: WorkspaceStore) =>
  render(inWorkspace(page, workspaceStore && { workspaceStore }));

afterEach(() => {
  cleanup();
  botCatalog.set(emptyCatalog);
});

function showRooms(state: ReturnType<Rooms['useRoomsStore']>, hasShared: boolean) {
  const calls = vi.fn();
  const rooms = {
    useRoomsStore: () => state,
    hasSharedRooms: () => hasShared,
    hasUnreadRooms: () => true,
    setRoomsScope: (scope: string) => calls(scope),
    openRoomsView: ({ view }: { view: string }) => calls(view),
  };
  show(<ScopeSwitch rooms={rooms} onBeforeOpen={() => calls('closed')} />);
  fireEvent.click(screen.getByRole('tab', { name: /Team/ }));
  fireEvent.click(screen.getByRole('tab', { name: 'Just me' }));
  const selected = screen.getByRole('tab', { selected: true }).getAttribute('aria-label');
  return [selected, screen.queryByLabelText('New messages') !== null, ...calls.mock.calls.flat()];
}

it.each([
  [{ available: false, scope: 'team' }, true, ['Just me', false]],
  [{ available: true, scope: 'me' }, true, ['Just me', true, 'team', 'me']],
  [{ available: true, scope: 'team' }, true, ['Team', false, 'team', 'me']],
  [{ available: true, scope: 'me' }, false, ['Just me', true, 'closed', 'new-group', 'me']],
] as const)(
  'switches between own bots and the team: %o, shared rooms: %s',
  (state, shared, result) => {
    expect(showRooms(state, shared)).toEqual(result);
  },
);

it('counts the bots that need a code, and shows nothing without any', () => {
  const showBots = (available: boolean, ...states: CatalogBot['status'][]) => {
    const items = states.map((status, index) =>
      makeCatalogBot({ status, catalogBotId: `${index}` }),
    );
    act(() => botCatalog.set({ available, items }));
    show(<LockedItems onBeforeOpen={() => {}} />);
  };
  showBots(true, 'active', 'locked', 'pending_confirm');
  const toggle = screen.getByRole('button', { name: 'Locked bots · 2 Show' });
  fireEvent.click(toggle);
  expect(toggle.getAttribute('aria-expanded')).toBe('true');
  cleanup();
  showBots(false, 'locked', 'locked');
  showBots(true, 'active');
  expect(screen.queryByRole('button')).toBeNull();
});

it.each([
  [0, 'Inbox', undefined],
  [99, 'Inbox, 99 unread', '99'],
  [100, 'Inbox, 100 unread', '99+'],
])('names an inbox with %s new items', (count, name, badge) => {
  const nothing = () => {};
  show(
    <MobileDock
      query=""
      onQuery={nothing}
      onAllBots={nothing}
      onSearchEverywhere={nothing}
      onOpenInbox={nothing}
    />,
    createStore({ inboxCount: count }) as unknown as WorkspaceStore,
  );
  const inbox = screen.getByRole('button', { name });
  expect(inbox.querySelector('.mv4-badge')?.textContent).toBe(badge);
  expect(screen.queryByRole('button', { name: 'Automations' })).toBeNull();
});

it('offers the activity of a chat only where the chat has one, and opens it there', () => {
  const onBeforeOpen = vi.fn();
  show(<HomeTools hasChat onBeforeOpen={onBeforeOpen} />);
  expect(screen.queryByRole('button', { name: 'Chat activity' })).toBeNull();
  cleanup();

  vi.useFakeTimers();
  const control = document.body.appendChild(document.createElement('i'));
  control.dataset.chatActivity579 = '';
  control.onclick = vi.fn(() => expect(onBeforeOpen).toHaveBeenCalledOnce());
  show(<HomeTools hasChat onBeforeOpen={onBeforeOpen} />);
  fireEvent.click(screen.getByRole('button', { name: 'Chat activity' }));
  vi.runAllTimers();
  expect(control.onclick).toHaveBeenCalledOnce();
  control.remove();
  vi.useRealTimers();
});
