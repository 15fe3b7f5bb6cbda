/*
 * Tests the drawer as a user meets it, by roles and visible texts, with the engine replaced by a
 * fake. Each test calls open, which builds the engine state, lays spies and mocked endpoint calls
 * over it and renders the drawer, then clicks through press. The components pass Russian keys to
 * t, but the tests look for the English texts. What a test stores or renders is cleared around it,
 * so the order of the tests does not matter.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { saveBlob } from '../../../content/saveFile';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import type { Bot, Routine } from '../../../engine/records/types';
import type { LibraryItem } from '../../../engine/records/workspaceTypes';
import { makeBot, makeThread } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { getMascotLook, saveMascotLook } from '../../avatar/looks/lookStore';
import { BotProfileDrawer } from './BotProfileDrawer';

// Vitest hoists this call above the imports, so the saveBlob imported above is already the spy and
// no real download starts.
vi.mock('../../../content/saveFile', () => ({ saveBlob: vi.fn() }));
beforeEach(() => localStorage.clear());
afterEach(cleanup);

/**
 * Renders the drawer for one selected bot and hands back the fake engine, the spies and onClose.
 * An endpoint that the test relies on has to be passed in calls.
 */
async function open(
  bot: Bot,
  calls: Parameters<typeof mockEngineCalls>[1] = {},
  routines: Routine[] = [],
) {
  // The connected phase makes the routines section call loadSection on mount, which is why that
  // action is among the spies. The selected thread t0 matters to the test that looks for the
  // current row.
  const engine = fakeEngine({
    bots: [bot],
    selectedBot: bot,
    selection: { botId: bot.id, threadId: 't0' },
    instances: [],
    routines,
    sectionErrors: {},
    loadedSections: { routines: true },
    surfaceStatus: null,
    authPhase: 'connected',
  });
  const actions = { loadSection: vi.fn(), runRoutine: vi.fn(), selectThread: vi.fn() };
  // Object.assign changes engine.state in place and returns that same object, so a test can still
  // add actions to it after rendering.
  const state = Object.assign(engine.state, actions, {
    api: mockEngineCalls(new EngineClient(), calls),
  });
  const onClose = vi.fn();
  render(inWorkspace(<BotProfileDrawer onClose={onClose} />, { engine: state }));
  // Lets promises that the first render started settle inside act, before the test looks at the
  // page.
  await act(async () => {});
  return { ...engine, ...actions, onClose };
}

/**
 * The async act also waits for the updates that follow the click's promises, so a test can check
 * the result right after awaiting it.
 */
const press = (name: string | RegExp, role = 'button') =>
  act(async () => {
    fireEvent.click(screen.getByRole(role, { name }));
  });

it('lists the latest open threads, and searches all of them', async () => {
  // Thread 5 is the newest but archived, which leaves 4, 3, 2, 1 and 0. The collapsed list shows
  // four of them, so 0 appears only after "Show more".
  const tasks = [0, 1, 2, 3, 4, 5].map((number) =>
    makeThread(`t${number}`, {
      title: `Weekly report ${number}`,
      updatedAt: number,
      archivedAt: number === 5 ? 1 : undefined,
    }),
  );
  const { selectThread, onClose } = await open(makeBot('a', { tasks }));
  const list = () => screen.getAllByText(/^Weekly/).map((title) => title.textContent?.at(-1));
  expect(list()).toEqual(['4', '3', '2', '1']);
  await press('Show more');
  expect(list()).toEqual(['4', '3', '2', '1', '0']);
  expect(document.querySelector('.is-current')?.textContent).toBe('Weekly report 0');
  // The capitals check that the search ignores case.
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: ' REPORT 3' } });
  expect(list()).toEqual(['3']);
  expect(screen.queryByRole('button', { name: 'Hide suggestions', expanded: true })).toBeTruthy();
  await press('Weekly report 3');
  // Thread t3 is in the bot's own record, so it is selected directly, without openSearchResult.
  expect(selectThread).toHaveBeenCalledWith('a', 't3');
  expect(onClose).toHaveBeenCalled();
});

it('asks the engine for older threads, and keeps matches that only the page knows', async () => {
  const old = makeThread('old', { title: 'Chatter of 2019', updatedAt: 1 });
  const getThreadPage = vi.fn(async () => ({ threads: [old], nextBefore: null, hasMore: false }));
  const openSearchResult = vi.fn(async () => true);
  // The stored title "Main" does not contain "chat", but the main thread is displayed as "Main
  // chat". It can match only if the page searches the displayed title.
  const tasks = [makeThread('main', { title: 'Main', updatedAt: 2 }), makeThread('t1')];
  const bot = makeBot('a', { tasks, mainThreadId: 'main' });
  const { state } = await open(bot, { getThreadPage });
  Object.assign(state, { openSearchResult });
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'chat' } });
  await screen.findByText('Chatter of 2019');
  await press('Chatter of 2019');
  // Exactly one call also proves that nothing was requested before typing, when the search was
  // empty and the list collapsed.
  expect(getThreadPage).toHaveBeenCalledExactlyOnceWith('a', 'open', null, 'chat', 40);
  expect(screen.getByRole('button', { name: 'Main chat' })).toBeTruthy();
  expect(openSearchResult).toHaveBeenCalledWith({ type: 'thread', botId: 'a', threadId: 'old' });
});

it('shows and runs only the routines of this bot', async () => {
  const routine = (id: string, botId: string): Routine => ({
    ...{ id, botId, name: id, prompt: '', enabled: true, nextRunAt: null, updatedAt: 0 },
    schedule: { type: 'daily', time: '08:00' },
  });
  const { runRoutine, set } = await open(makeBot('a'), {}, [
    routine('News', 'a'),
    routine('Other', 'b'),
  ]);
  expect(screen.queryByText('Other')).toBeNull();
  expect(screen.getByText('Every day · 08:00')).toBeTruthy();
  await press('Run now News');
  expect(runRoutine).toHaveBeenCalledWith(expect.objectContaining({ id: 'News' }));
  act(() => set({ routineBusy: 'News' }));
  // getByRole throws if it finds two switches, so this line also confirms that the other bot's
  // routine has no row.
  expect(screen.getByRole<HTMLButtonElement>('switch').disabled).toBe(true);
});

it('duplicates a bot with its face, and shows an error if no copy was created', async () => {
  saveMascotLook('a', { face: 'owl', color: 'pink' });
  const duplicateBot = vi.fn<() => Promise<{ id: string | null; paused: boolean }>>();
  // The first answer has no id and must end in an alert without a refresh. The second brings the
  // id under which the look is saved again.
  duplicateBot.mockResolvedValueOnce({ id: null, paused: false });
  duplicateBot.mockResolvedValueOnce({ id: 'copy', paused: true });
  const { refreshAll, setNotice } = await open(makeBot('a'), { duplicateBot });
  await press('Bot settings');
  await press('Duplicate bot');
  expect((await screen.findByRole('alert')).textContent).toMatch(/^Tolva temporarily cannot/);
  expect(refreshAll).not.toHaveBeenCalled();

  await press('Duplicate bot');
  expect(getMascotLook('copy')).toEqual({ face: 'owl', color: 'pink' });
  expect(refreshAll).toHaveBeenCalled();
  expect(setNotice).toHaveBeenCalledWith('Bot duplicated');
});

it('shows twelve files at first, and downloads a file without a preview', async () => {
  const files = Array.from({ length: 13 }, (_, number): LibraryItem => {
    const name = `report ${number}.pdf`;
    return {
      id: name,
      name,
      path: name,
      kind: 'file',
      threadId: 't',
      messageId: 'm',
      modifiedAt: 99 - number,
    };
  });
  // The rejection queued on the next line is used up by the first call, so the tab opens with an
  // error and only "Retry" gets the files.
  const getAllLibrary = vi.fn(async () => ({ pages: [], apps: [], files, folderFiles: [] }));
  getAllLibrary.mockRejectedValueOnce(new Error('cut'));
  const pdf = { blob: new Blob(['x'], { type: 'application/pdf' }), filename: 'x' };
  await open(makeBot('a'), { getAllLibrary, downloadMessageFile: async () => pdf });
  await press('Library', 'tab');
  await press('Retry');
  expect(document.querySelectorAll('.library-row-463')).toHaveLength(12);
  await press('Show more');
  expect(document.querySelectorAll('.library-row-463')).toHaveLength(13);

  // Report 12 has the lowest modifiedAt, 99 - 12 = 87, so it is the thirteenth row and can be
  // pressed only once the list is expanded. It is saved under the item's name, not under the "x"
  // that came with the download.
  await press('Preview report 12.pdf');
  expect(saveBlob).toHaveBeenCalledWith(pdf.blob, 'report 12.pdf');
  expect(screen.getByRole('alert').textContent).toBe('Preview is unavailable for this item');

  const owners = within(screen.getByRole('combobox', { name: /Every bot's Library/ }));
  fireEvent.change(screen.getByRole('combobox'), { target: { value: 'a' } });
  await act(async () => {});
  // One option for all bots and one for bot a.
  expect(owners.getAllByRole('option')).toHaveLength(2);
  expect(getAllLibrary).toHaveBeenLastCalledWith('a');
});
