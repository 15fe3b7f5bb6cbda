/*
 * Tests the archive screens together: archiving a bot, the bots that refuse it, the list of
 * archived bots, permanent deletion and the archived chats. Each test renders a component in a
 * workspace with a fake engine and acts through the buttons a user would press. The engine actions
 * are mocks that succeed unless a test gives them another result. They leave the store alone, so
 * tests that need a busy id or new archived bots set these themselves.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import type { Bot } from '../../../engine/records/types';
import { loadAllTexts } from '../../../i18n/loadTexts';
import { makeBot } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine, pending } from '../../../shell/stores/testing/fakes';
import { ArchiveBotControl } from './ArchiveBotControl';
import { ArchivedBotsList } from './ArchivedBotsList';
import { ArchivedChats } from './ArchivedChats';

beforeEach(async () => {
  localStorage.clear();
  // The components hold Russian source texts, while the tests look for the English ones, so the
  // translations must be loaded before rendering.
  await loadAllTexts();
});
afterEach(cleanup);

const ada = makeBot('ada', { name: 'Ada', hidden: true });
/**
 * Differs from Ada by the chiefOfStaff flag, for which the deletion test expects no delete button.
 */
const chief = makeBot('chief', { name: 'Chief', hidden: true, chiefOfStaff: true });

/**
 * Starts with no request running. A test gets the mocks, the engine that contains them and a
 * setter for the store, so it can play the server's part step by step.
 */
function setUp(archivedBots: Bot[] = []) {
  const { state, set } = fakeEngine({ bots: [], archivedBots, archiveBusy676: null });
  const actions = {
    archiveBot676: vi.fn<EngineState['archiveBot676']>(async () => {}),
    restoreBot676: vi.fn<EngineState['restoreBot676']>(async () => {}),
    deleteBotPermanently677: vi.fn<EngineState['deleteBotPermanently677']>(async () => {}),
  };
  return { engine: { ...state, ...actions } as EngineState, set, ...actions };
}

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name });

it('archives a bot after a confirmation, and shows why this failed', async () => {
  const { engine, archiveBot676 } = setUp();
  const onArchived = vi.fn();
  const bot = makeBot('mira', { name: 'Mira' });
  render(inWorkspace(<ArchiveBotControl bot={bot} onArchived={onArchived} />, { engine }));
  // Applies to the first call only; the second press below falls back to the mock that succeeds.
  archiveBot676.mockRejectedValueOnce(new EngineError('No.', 404));
  press(/^Archive bot/);
  // Opening the confirmation must move the focus to its confirm button.
  expect(document.activeElement).toBe(button('Archive'));
  press('Archive');
  expect((await screen.findByRole('alert')).textContent).toMatch(/no longer/);
  expect(onArchived).not.toHaveBeenCalled();
  // No need to open the confirmation again: it stays after a failure, and its button is enabled.
  press('Archive');
  await waitFor(() => expect(onArchived).toHaveBeenCalledOnce());
  // The row is back, which shows that success closed the confirmation. The bot is still there
  // because the mock archives nothing.
  expect(button(/^Archive bot/)).toBeTruthy();
});

it('the main bot cannot be archived, only hidden from the list on this device', () => {
  const { engine } = setUp();
  const main = makeBot('main', { isDefault: true });
  const { container } = render(inWorkspace(<ArchiveBotControl bot={main} />, { engine }));
  const locked = container.querySelector<HTMLElement>('[data-archive676-locked]');
  // The refusal is no visible text in this branch, so it is read from the data attribute of the
  // locked block.
  expect(locked?.dataset.archive676Refusal).toBe("The main Tolva can't be archived");
  const listener = vi.fn();
  // Hiding is announced by an event on the window. The wrapper passes on just its detail, so the
  // check below can compare a plain value: false stands for not showing the bot.
  window.addEventListener('tolva:seq60-show-main-bot', ({ detail }: CustomEventInit) =>
    listener(detail),
  );
  press('Hide from the list');
  expect(listener).toHaveBeenCalledExactlyOnceWith(false);
});

it('the Chief of Staff cannot be archived, and the reason is shown', () => {
  const { engine } = setUp();
  // Not the default bot, so it takes the path with the ordinary row and not the locked block.
  const bot = makeBot('chief', { chiefOfStaff: true });
  render(inWorkspace(<ArchiveBotControl bot={bot} />, { engine }));
  // The button's name is made of the row's title and its note, with or without a space between
  // them. Matching both proves that the reason replaced the usual note.
  expect(button(/^Archive bot ?Choose another Chief of Staff first/).disabled).toBe(true);
});

it('lists archived bots in the sidebar and the settings, and remembers an opened list', () => {
  const { engine, set } = setUp();
  const lists = inWorkspace(
    <>
      <ArchivedBotsList variant="sidebar" />
      <ArchivedBotsList variant="classic" />
      <ArchivedBotsList />
    </>,
    { engine },
  );
  const { container, rerender } = render(lists);
  const rows = () =>
    [...container.querySelectorAll<HTMLElement>('.archive676')].map(
      (list) => `${list.dataset.archive676} ${list.querySelectorAll('li').length}`,
    );
  // With an empty archive the sidebar and classic variants render nothing at all, so only the
  // settings section is found.
  expect(rows()).toEqual(['settings 0']);
  expect(screen.getByText(/^Archive is empty/)).toBeTruthy();
  set({ archivedBots: [ada, chief] });
  rerender(lists);
  // The two collapsible lists now have a toggle but no items; the settings show both bots without
  // being opened.
  expect(rows()).toEqual(['sidebar 0', 'classic 0', 'settings 2']);
  fireEvent.click(screen.getAllByRole('button', { name: 'Bot archive (2)' })[0] as HTMLElement);
  expect(rows()).toEqual(['sidebar 2', 'classic 2', 'settings 2']);
  // The value that the stored flag writes for an expanded list.
  expect(localStorage.getItem('tolva-676-bot-archive-open')).toBe('1');
});

it('permanent deletion requires the exact name, which stays in the field after an error', async () => {
  const { engine, set, deleteBotPermanently677 } = setUp([ada, chief]);
  render(inWorkspace(<ArchivedBotsList />, { engine }));
  expect(screen.queryByRole('button', { name: 'Delete Chief forever' })).toBeNull();
  press('Delete Ada forever');
  press(/^Continue to delete/);
  const field = screen.getByLabelText<HTMLInputElement>(/^Type the exact bot name “Ada”/);
  expect(document.activeElement).toBe(field);
  // Firing submit on the field skips the disabled button and reaches the form's handler. Had
  // either name passed, the list of calls at the end would be longer.
  for (const typed of ['ada', 'Ada ']) {
    fireEvent.change(field, { target: { value: typed } });
    fireEvent.submit(field);
    expect(button('Delete forever').disabled).toBe(true);
  }
  fireEvent.change(field, { target: { value: 'Ada' } });
  // A promise settled by hand, which keeps the deletion in flight while the busy state is checked.
  const answer = pending<void>();
  deleteBotPermanently677.mockReturnValueOnce(answer.promise);
  fireEvent.submit(field);
  set({ archiveBusy676: 'ada' });
  await waitFor(() => expect(button('Restore Chief').disabled).toBe(true));
  // Must have no effect while Ada is busy. The later checks of the error and the field need the
  // dialog to be still open.
  press('Close window');
  // Released before the rejection, so the form is enabled again when the error arrives.
  set({ archiveBusy676: null });
  answer.reject(new EngineError('', 409, 'bot_busy'));
  expect((await screen.findByRole('alert')).textContent).toMatch(/^The bot is working right now/);
  expect(field.value).toBe('Ada');
  // The field still holds the right name, so the retry needs no typing. This call succeeds and
  // closes the dialog.
  press('Delete forever');
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  expect(deleteBotPermanently677.mock.calls).toEqual([
    ['ada', 'Ada'],
    ['ada', 'Ada'],
  ]);
});

it('lists the archived chats of all bots, the latest first, and restores one', async () => {
  const { engine } = setUp();
  const archived = { open: 1, archived: 1, settled: 0, settledMore: 0, runs: 0 };
  const bots = [
    makeBot('ada', { name: 'Ada', threadCounts: archived }),
    makeBot('mira', { name: 'Mira', threadCounts: archived }),
    makeBot('otto', { name: 'Otto', threadCounts: { ...archived, archived: 0 } }),
  ];
  // The order of times is the reverse of the order of bots, so an unsorted list would fail the
  // test. Otto has no time and no archived count.
  const archiveTimes = { ada: 1, mira: 2 };
  const request = vi.fn(async (path: string, _init: object, read: (answer: unknown) => unknown) => {
    const [, botId] = /bots\/(\w+)/.exec(path) ?? [];
    const archivedAt = archiveTimes[botId as 'ada'];
    const thread = {
      threadId: `old-${botId}`,
      title: `Trip of ${botId}`,
      createdAt: 1,
      archivedAt,
    };
    // Runs the caller's reader on the raw answer, if one is passed, so the component gets data in
    // the form its own code produces.
    return read?.({ threads: archivedAt ? [thread] : [], total: 1 });
  });
  const openSearchResult = vi.fn(async () => true);
  const api = { request } as unknown as EngineState['api'];
  // Built once, so each get returns the same object with the three bots in place of the empty
  // list.
  const state = { ...engine.get(), bots };
  const shown = { ...engine, api, openSearchResult, get: () => state } as EngineState;
  render(inWorkspace(<ArchivedChats />, { engine: shown }));
  const rows = await screen.findAllByRole('listitem');
  expect(rows.map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining('Trip of miraMira'),
    expect.stringContaining('Trip of adaAda'),
  ]);
  // Mira's chat comes first, which makes the second button Ada's.
  const [, ada] = screen.getAllByRole('button', { name: 'Bring back and open' });
  fireEvent.click(ada as HTMLElement);
  await waitFor(() => expect(openSearchResult).toHaveBeenCalledOnce());
  // The most recent request must concern the clicked chat, not one of the page loads before it.
  expect(request.mock.calls.at(-1)?.[0]).toMatch(/^\/api\/bots\/ada\/tasks\/old-ada/);
});
