/*
 * Renders the sidebar over a connected test engine and checks it through the document. `show`
 * prepares the engine, the callbacks and the reports, and returns the engine's controls, with
 * which a test emits events or changes the replies. Renders are counted through a mocked avatar
 * that writes to the shared `renderedBots`. Pins live in the local storage, so it is cleared
 * before each test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Bot } from '../../../engine/records/types';
import { createStore } from '../../../engine/store';
import {
  connectedEngine,
  makeBot,
  makeMessage,
  makeThread,
  runtime,
  textDelta,
} from '../../engineState/testEngine';
import { useRootEffects } from '../../root/rootEffects';
import type { NavigationCallbacks } from '../../screens/navigationCallbacks';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import { type Reports, type UpdateInfo, useWorkspace } from '../../screens/useWorkspace';
import { BotSidebar } from './BotSidebar';

/** The bots whose avatars were rendered, with one entry for each render. */
const renderedBots: string[] = [];
// Vitest hoists this call above the imports. That works because `renderedBots` is read only when
// an avatar renders, long after the array exists.
vi.mock('../../../bots/avatar/ChatMascot', () => ({
  ChatMascot({ bot }: { bot: Bot }) {
    renderedBots.push(bot.id);
    return null;
  },
}));

/** The callbacks of other screens are missing unless the test sets them. */
const noCallbacks = {
  onCreate: undefined,
  onOpenSearch: undefined,
  onOpenInbox: undefined,
  onOpenMemory: undefined,
  onOpenBotSettings: undefined,
};

/**
 * The sidebar with the effects of the root component, which show the chat of the selected thread.
 */
function Page() {
  useRootEffects(useWorkspace());
  return <BotSidebar />;
}

/** jsdom has no layout, so no element ever changes its size. */
class FixedSizes {
  observe() {}
  disconnect() {}
}

// The bot list creates an observer when it mounts, and jsdom does not provide the class.
beforeEach(() => vi.stubGlobal('ResizeObserver', FixedSizes));

async function show(
  bots: Bot[],
  callbacks: Partial<NavigationCallbacks> = {},
  updates: UpdateInfo | null = null,
) {
  const test = await connectedEngine(({ calls }) => calls.getBots.mockResolvedValue(bots));
  const reports = createStore<Reports>({
    updates,
    hasRooms: false,
    hasRoomNews: false,
    openRoomId: null,
  });
  const { container } = render(
    inWorkspace(<Page />, {
      engine: test.engine,
      callbacks: { ...noCallbacks, ...callbacks },
      reports,
    }),
  );
  // Returns the values in document order, so the tests compare the order of the bots too. The
  // result is empty if no element has the attribute.
  const listed = (mark: string) =>
    [...container.querySelectorAll(`[${mark}]`)].map((element) => element.getAttribute(mark));
  return { ...test, container, listed };
}

const row = (id: string) => document.querySelector(`[data-r18-sb-row="${id}"]`);

beforeEach(() => localStorage.clear());
// `row` and `screen` search the whole document and would otherwise find what an earlier test has
// rendered.
afterEach(cleanup);

it('rerenders only the row of the responding bot, and not for streamed text', async () => {
  const ids = Array.from({ length: 60 }, (_, index) => `bot${index}`);
  const { page } = await show(
    ids.map((id) => makeBot(id, { tasks: [makeThread(`${id}-main`), makeThread(`${id}-2`)] })),
  );
  // The set ignores repeated renders of one bot during the mount. What matters is that all 60 have
  // rendered.
  expect(new Set(renderedBots).size).toBe(60);
  const listRenderedAfter = (change: () => void) => {
    // Empties the array in place, because the mock keeps pushing to this same array.
    renderedBots.length = 0;
    act(change);
    return new Set(renderedBots);
  };
  const thread = { threadId: 'bot7-main' };
  const begin = () => page.emit(runtime('turn.started', { ...thread, turnId: 't1' }));
  expect(listRenderedAfter(begin)).toEqual(new Set());
  const stream = () => {
    for (let count = 0; count < 50; count += 1) {
      page.emit(textDelta('word ', thread));
      page.drawFrame();
    }
  };
  // A row previews finished messages, so fifty pieces of streamed text must leave all rows alone.
  expect(listRenderedAfter(stream)).toEqual(new Set());

  const message = makeMessage('m1', 5, { text: 'All done' });
  const finish = () => page.emit({ type: 'message', patch: false, message, ...thread });
  expect(listRenderedAfter(finish)).toEqual(new Set(['bot7']));
  expect(row('bot7')?.textContent).toContain('All done');

  const busy = makeBot('bot9', { busy: true });
  const work = () => page.emit({ type: 'bot', tasksPartial: true, bot: busy });
  expect(listRenderedAfter(work)).toEqual(new Set(['bot9']));
  // The same event a second time brings nothing new, so even the row of 'bot9' must not render
  // again.
  expect(listRenderedAfter(work)).toEqual(new Set());
});

it('moves a bot between the list and the pins, together with the focus', async () => {
  const { listed } = await show(['a', 'b', 'c', 'd', 'e'].map((id) => makeBot(id)));
  const pin = (id: string) => {
    const button = screen.getByRole('button', { name: `Pin ${id}` });
    button.focus();
    fireEvent.click(button);
  };
  // Without pins the whole section is missing. An empty section would give a list with one entry
  // here.
  expect(listed('data-r18-sb-pins')).toEqual([]);
  for (const id of ['e', 'd', 'c', 'b', 'a']) pin(id);
  // Five bots were pinned but four tiles remain: 'e' was pinned first, so it is the oldest and
  // returns to the list.
  expect(listed('data-r18-sb-pin')).toEqual(['d', 'c', 'b', 'a']);
  expect(listed('data-r18-sb-row')).toEqual(['e']);
  // The clicked button vanished together with the row of 'a', so the focus must have moved to the
  // new tile.
  const tile = document.activeElement;
  expect(tile?.getAttribute('data-r18-sb-pin')).toBe('a');

  if (tile) fireEvent.keyDown(tile, { key: 'Delete' });
  // The way back works alike: the tile is gone, and the focus is on the pin button of the new row.
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Pin a');
  fireEvent.contextMenu(screen.getByTitle('c'));
  expect(listed('data-r18-sb-pin')).toEqual(['d', 'b']);
  // The rows follow the order of the loaded bots. 'e' was the first to return to the list, yet it
  // stands last.
  expect(listed('data-r18-sb-row')).toEqual(['a', 'c', 'e']);
});

it('opens the main thread of a bot on a click, and its settings on a double click', async () => {
  const onOpenBotSettings = vi.fn();
  const bots = [
    makeBot('a'),
    makeBot('b', { mainThreadId: 'b-real', tasks: [makeThread('b-real')] }),
  ];
  const { engine } = await show(bots, { onOpenBotSettings });
  const button = row('b')?.querySelector('button');
  // Fires the double click alone, without the two clicks that a browser sends before it. The
  // settings are thus tested apart from the selection.
  if (button) fireEvent.doubleClick(button);
  expect(onOpenBotSettings).toHaveBeenCalledWith('b');
  if (button) fireEvent.click(button);
  expect(engine.get().selection).toEqual({ botId: 'b', threadId: 'b-real' });
  expect(button?.getAttribute('aria-current')).toBe('page');

  const automations = screen.getByTitle('Automations');
  // Comparing the whole markup keeps the test independent of how the button marks an open view.
  const closed = automations.outerHTML;
  fireEvent.click(automations);
  expect(automations.outerHTML).not.toBe(closed);
  // This bot is already selected, so the click must close the automations although the selection
  // stays the same.
  if (button) fireEvent.click(button);
  expect(automations.outerHTML).toBe(closed);
});

it('collects rarely used entries in the "More" menu, which works with the keyboard', async () => {
  const onOpenMemory = vi.fn();
  // The cast allows a partial record with just the flag that this test sets.
  const updates = { status: { updateAvailable: true } } as UpdateInfo;
  await show([makeBot('a')], { onOpenMemory, onOpenUpdates: vi.fn() }, updates);
  const more = screen.getByRole('button', { name: /^More/ });
  fireEvent.click(more);
  const items = await screen.findAllByRole('menuitem');
  expect(items.map((item) => item.querySelector('span')?.textContent)).toEqual([
    'Updates',
    'Memory',
    'Profile',
    'Bookmarks',
    'Automations',
    'Team map',
    'Create a team',
    'Published apps',
    'Skills',
    'Sign-in and devices',
    'Help and shortcuts',
    'Settings',
  ]);
  expect(document.activeElement).toBe(items[0]);
  // The focus wraps around: up from the first item leads to the last.
  fireEvent.keyDown(document.activeElement ?? more, { key: 'ArrowUp' });
  expect(document.activeElement).toBe(items.at(-1));
  fireEvent.keyDown(items.at(-1) ?? more, { key: 'Escape' });
  expect(screen.queryByRole('menu')).toBeNull();
  // After Escape the focus returns to the button, so a keyboard user does not lose the place.
  expect(document.activeElement).toBe(more);

  fireEvent.click(more);
  fireEvent.click(screen.getByRole('menuitem', { name: 'Memory' }));
  expect(onOpenMemory).toHaveBeenCalledOnce();
  expect(screen.queryByRole('menu')).toBeNull();
});

it('suggests creating a first bot only when the loaded bot list is empty', async () => {
  const { engine, calls } = await show([], { onCreate: () => {} });
  const hint = 'Create your first assistant with the plus button.';
  expect(screen.getByText(hint)).toBeTruthy();
  // After a failed load the list is still empty, but that no longer means that the user has no
  // bots. The hint must go.
  calls.getBots.mockRejectedValue(new Error('down'));
  await act(() => engine.refreshAll());
  expect(screen.queryByText(hint)).toBeNull();
});
