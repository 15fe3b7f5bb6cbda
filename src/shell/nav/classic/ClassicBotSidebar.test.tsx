import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { saveBotAppearance } from '../../../engine/saveBotAppearance';
import { createStore } from '../../../engine/store';
import { setSurfaceOverride } from '../../device/currentDevice';
import { makeBot, makeMessage, makeThread } from '../../engineState/testEngine';
import type { EngineState } from '../../engineState/types';
import type { NavigationCallbacks } from '../../screens/navigationCallbacks';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import type { Reports } from '../../screens/useWorkspace';
import { fakeEngine } from '../../stores/testing/fakes';
import { ChatTabs } from './ChatTabs';
import { ClassicBotSidebar } from './ClassicBotSidebar';
import { MobileDrawer } from './MobileDrawer';

const drawn = vi.hoisted(() => ({ rows: [] as string[] }));
vi.mock('./botListSubtitle', async (load) => {
  const rules = await load<typeof import('./botListSubtitle')>();
  const botListSubtitle: typeof rules.botListSubtitle = (bot) => {
    drawn.rows.push(bot.id);
    return rules.botListSubtitle(bot);
  };
  return { ...rules, botListSubtitle };
});

const ids = ['a', 'b', 'c', 'd', 'e'];
const selectThread = vi.fn();

function makeState() {
  const bots = ids.map((id) => makeBot(id, { isDefault: id === 'a' }));
  const state = fakeEngine({
    bots,
    selection: { botId: 'a', threadId: 'a-main' },
    selectedBot: bots[0],
    threadsSeq70: {},
    liveActivityByThread: {},
    connections: [],
    session: null,
    cloudSession: null,
    routines: [],
    runs: [],
  });
  return { ...state, engine: { ...state.state, selectThread } as unknown as EngineState };
}

function showSidebar(state = makeState(), showMainBot = true) {
  localStorage.setItem('tolva-2b-show-main-bot', String(showMainBot));
  return render(inWorkspace(<ClassicBotSidebar />, { engine: state.engine }));
}

const pinned = () =>
  within(screen.getByRole('region', { name: 'Pinned bots' }))
    .getAllByRole('button')
    .map(({ title }) => title);
const stored = () => localStorage.getItem('tolva-2a-ui-pinned-bots');

beforeEach(() => {
  localStorage.clear();
  history.replaceState(null, '', '/?r18=0');
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
});

afterEach(cleanup);

it('pins the first three bots by default, and allows at most four pins', () => {
  showSidebar();
  expect(pinned()).toEqual(['a', 'b', 'c']);
  fireEvent.click(screen.getByRole('button', { name: 'Pin e' }));
  expect(stored()).toBe('["a","b","c","e"]');
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Pin d' }).disabled).toBe(true);
  fireEvent.click(screen.getByRole('button', { name: 'Unpin a' }));
  expect(pinned()).toEqual(['b', 'c', 'e']);
});

it('selects the tab of the open thread, and no tab while a room is open', () => {
  const reports = createStore<Reports>({
    updates: null,
    hasRooms: true,
    hasRoomNews: false,
    openRoomId: null,
  });
  const threads = [{ botId: 'a', threadId: 'a-main' }];
  render(inWorkspace(<ChatTabs threads={threads} />, { engine: makeState().engine, reports }));
  expect(screen.getByRole('tab', { selected: true })).toBeTruthy();
  act(() => reports.set({ openRoomId: 'r' }));
  expect(screen.queryByRole('tab', { selected: true })).toBeNull();
});

it('orders the tabs by when their threads were last opened, and keeps the focus', () => {
  const { engine } = makeState();
  const strip = (opened: string) => {
    const threads = [...opened].map((botId) => ({ botId, threadId: `${botId}-main` }));
    return inWorkspace(<ChatTabs threads={threads} />, { engine });
  };
  const order = () => screen.getAllByRole('tab').map(({ title }) => title.slice(0, 1));
  const { rerender } = render(strip('abc'));
  act(() => screen.getAllByRole('tab')[0]?.focus());
  rerender(strip('bca'));
  expect(order()).toEqual(['b', 'c', 'a']);
  expect(document.activeElement).toBe(screen.getAllByRole('tab')[2]);
});

it('frees the pin of a deleted bot, but keeps the pin of a hidden one', () => {
  localStorage.setItem('tolva-2a-ui-pinned-bots', '["a","b","gone","c"]');
  showSidebar(makeState(), false);
  expect(pinned()).toEqual(['b', 'c']);
  expect(screen.queryByRole('button', { name: 'Unpin a' })).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Pin d' }));
  expect(stored()).toBe('["a","b","c","d"]');
});

it('rerenders only the row of the bot with a new message', () => {
  const state = makeState();
  showSidebar(state);
  drawn.rows = [];
  act(() => state.set({ streamsSeq70: { 'b-main': [] }, liveActivityByThread: { 'b-main': 'x' } }));
  expect(drawn.rows).toEqual([]);
  act(() => state.set({ threadsSeq70: { 'b-main': [makeMessage('news', 1)] } }));
  expect(drawn.rows).toEqual(['b']);
  expect(screen.getByText('news')).toBeTruthy();
});

it('shows a changed bot eye immediately, without an update from the engine', async () => {
  showSidebar();
  await act(() => import('../../../bots/avatar/BotEye').then(() => {}));
  const row = screen.getByRole('button', { name: 'Pin e' }).closest('.bot-list__row');
  const eye = row?.querySelector<HTMLElement>('[data-testid="lumi-e"]');
  act(() => void saveBotAppearance('e', { family: 'champagne', variant: 2 }));
  const before = eye?.dataset.sig;
  act(() => void saveBotAppearance('e', { family: 'champagne', variant: 7 }));
  expect(eye?.dataset.family).toBe('champagne');
  expect(eye?.dataset.sig).not.toBe(before);
});

function showDrawer(callbacks: Partial<NavigationCallbacks> = {}) {
  const state = makeState();
  const bot = makeBot('a', { tasks: [makeThread('t', { title: 'Trip' })] });
  state.set({ bots: [bot], selectedBot: bot });
  render(inWorkspace(<MobileDrawer />, { engine: state.engine, callbacks }));
  expect(screen.queryByRole('dialog')).toBeNull();
  act(() => {
    window.dispatchEvent(new Event('tolva:open-mobile-drawer566'));
  });
}

it('closes the drawer when "Create bot" is pressed', () => {
  const onCreate = vi.fn();
  showDrawer({ onCreate });
  fireEvent.click(screen.getByRole('button', { name: 'Create bot' }));
  expect(onCreate).toHaveBeenCalledOnce();
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('on a phone: hides drawer entries that the bottom bar already offers', () => {
  act(() => setSurfaceOverride('mobile'));
  showDrawer({ onCreate: () => {}, onOpenSearch: () => {} });
  const names = screen.getAllByRole('button').map((button) => button.textContent);
  expect(names.filter(Boolean)).toEqual(['+ New chat', 'Aa', 'Main chat', 'Trip']);
  act(() => setSurfaceOverride('auto'));
  fireEvent.click(screen.getByRole('button', { name: 'Trip' }));
  expect(selectThread).toHaveBeenLastCalledWith('a', 't');
  expect(screen.queryByRole('dialog')).toBeNull();
});
