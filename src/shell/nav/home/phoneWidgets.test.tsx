/*
 * Renders the small controls of the phone's home screen in a test workspace and checks them by
 * their accessible names. The stores for rooms and bots are shared by the whole module, so a test
 * puts its own state there before it renders. Clicks are then followed through store changes, page
 * events and callbacks.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { onPageEvent } from '../../../engine/pageEvents';
import { normalizeRoom } from '../../../engine/records/room';
import { createStore } from '../../../engine/store';
import { botCatalog, type CatalogBot, emptyCatalog } from '../../../sharing/privateBots/botCatalog';
import { makeCatalogBot } from '../../../sharing/privateBots/testing/makeCatalogBot';
import { type RoomsState, roomsStore } from '../../../sharing/rooms/roomsStore';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../stores/types';
import { HomeTools } from './HomeTools';
import { LockedItems } from './LockedItems';
import { MobileDock } from './MobileDock';
import { ScopeSwitch } from './ScopeSwitch';

const show = (page: ReactElement, workspaceStore?: WorkspaceStore) =>
  render(inWorkspace(page, workspaceStore && { workspaceStore }));

// Testing unmounts first and then empties the catalogue, so locked bots of one test cannot show up
// in the next.
afterEach(() => {
  cleanup();
  botCatalog.set(emptyCatalog);
});

function showRooms(state: Pick<RoomsState, 'available' | 'scope'>, kind: string) {
  const room = normalizeRoom({ id: 'r', kind, unreadCount: 1 });
  roomsStore.set({ ...state, rooms: room ? [room] : [] });
  // `seen` is declared further down, which is fine because the callback runs only on a click.
  show(<ScopeSwitch onBeforeOpen={() => seen.push('closed')} />);
  const selected = screen.getByRole('tab', { selected: true }).getAttribute('aria-label');
  const seen: unknown[] = [selected, screen.queryByLabelText('New messages') !== null];
  // Subscribed after the first render, so the list holds only what the clicks cause.
  const stops = [
    roomsStore.subscribe(() => seen.push(roomsStore.get().scope)),
    onPageEvent('tolva:r20a', (detail) => seen.push((detail as { view: string }).view)),
  ];
  fireEvent.click(screen.getByRole('tab', { name: /Team/ }));
  fireEvent.click(screen.getByRole('tab', { name: 'Just me' }));
  for (const stop of stops) stop();
  return seen;
}

it.each([
  [{ available: false, scope: 'team' }, 'project_group', ['Just me', false]],
  [{ available: true, scope: 'me' }, 'project_group', ['Just me', true, 'team', 'me']],
  [{ available: true, scope: 'team' }, 'project_group', ['Team', false, 'me']],
  [{ available: true, scope: 'me' }, 'private', ['Just me', true, 'closed', 'new-group']],
] as const)('switches between own bots and the team: %o with a %s room', (state, kind, result) => {
  expect(showRooms(state, kind)).toEqual(result);
});

it('shows the number of locked bots, and nothing if there are none', () => {
  const showBots = (available: boolean, ...states: CatalogBot['status'][]) => {
    const items = states.map((status, index) =>
      makeCatalogBot({ status, catalogBotId: `${index}` }),
    );
    // Components that are still mounted may react to the store, so the change is wrapped in `act`.
    act(() => botCatalog.set({ available, items }));
    show(<LockedItems onBeforeOpen={() => {}} />);
  };
  showBots(true, 'active', 'locked', 'pending_confirm');
  // `locked` and `pending_confirm` count and `active` does not, which makes 2.
  const toggle = screen.getByRole('button', { name: 'Locked bots · 2 Show' });
  fireEvent.click(toggle);
  expect(toggle.getAttribute('aria-expanded')).toBe('true');
  // Removes the first button, so that the last query sees only the two renders that follow.
  cleanup();
  showBots(false, 'locked', 'locked');
  showBots(true, 'active');
  // Covers both renders at once: locked bots in an unavailable catalogue, and an available one
  // without any locked bot.
  expect(screen.queryByRole('button')).toBeNull();
});

it.each([
  [0, 'Inbox', undefined],
  [99, 'Inbox, 99 unread', '99'],
  [100, 'Inbox, 100 unread', '99+'],
])('labels the inbox button for %s new items', (count, name, badge) => {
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
  // The badge stops at `99+` while the accessible name keeps the exact number. Without a badge the
  // optional chain gives `undefined`, as expected for 0.
  expect(inbox.querySelector('.mv4-badge')?.textContent).toBe(badge);
  // No handler for automations was passed, so the button must be missing.
  expect(screen.queryByRole('button', { name: 'Automations' })).toBeNull();
});

it('opens the activity with the button of the chat, or else in the panel', () => {
  const onBeforeOpen = vi.fn();
  // Fake timers let `press` run whatever the click has delayed, without waiting.
  vi.useFakeTimers();
  const onPanel = vi.fn();
  const stop = onPageEvent('tolva:open-activity-590', onPanel);
  const press = () => {
    show(<HomeTools hasChat onBeforeOpen={onBeforeOpen} />);
    fireEvent.click(screen.getByRole('button', { name: 'Chat activity' }));
    vi.runAllTimers();
    cleanup();
  };
  // No element in the page carries the chat's marker yet, so the click has to end in the page
  // event.
  press();
  expect(onPanel).toHaveBeenCalledOnce();
  stop();
  // Resets the count, so that the check inside `onclick` sees only the second press.
  onBeforeOpen.mockClear();

  const control = document.body.appendChild(document.createElement('i'));
  // Sets the attribute `data-chat-activity579`, the marker of the chat's own button.
  control.dataset.chatActivity579 = '';
  // Checks the order too: `onBeforeOpen` must have run by the time the chat's button is clicked.
  control.onclick = vi.fn(() => expect(onBeforeOpen).toHaveBeenCalledOnce());
  press();
  expect(control.onclick).toHaveBeenCalledOnce();
  control.remove();
  vi.useRealTimers();
});
