/*
 * Tests the search window with a connected test engine whose `tolvaSearch` is replaced by the mock
 * `ask`. `show` renders the window under fake timers, `type` changes the field and moves the
 * clock, and `options` reads the visible rows. Rows can come from local data such as bot names and
 * loaded messages, or from the pages that `ask` returns, so each test controls both sources.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import type { SearchPage, SearchResult } from '../../engine/records/workspaceTypes';
import { connectedEngine, makeBot, makeMessage } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { GlobalSearchModal } from './GlobalSearch';
import { emptyEntry } from './searchEntries';

/**
 * Mira has a loaded message that the local search can find. Zora is hidden, which the search shows
 * as archived.
 */
const bots = [
  makeBot('mira', { name: 'Mira', messages: [makeMessage('m1', 1, { text: 'tea' })] }),
  makeBot('zora', { name: 'Zora', hidden: true }),
];
/**
 * By default a message of Mira whose title is its id, so tests can recognize a row by the id.
 */
const hit = (id: string, values: Partial<SearchResult>): SearchResult => ({
  ...emptyEntry,
  id,
  type: 'message',
  botId: 'mira',
  botName: 'Mira',
  title: id,
  snippet: '',
  source: 'fts',
  ...values,
});
/**
 * Has no `next`, which means that this is the last page. A test that needs more pages adds it.
 */
const page = (...results: SearchResult[]): SearchPage => ({
  results,
  totalReturned: results.length,
  tookMs: 3,
});

async function show(list = bots) {
  const test = await connectedEngine(({ calls }) => calls.getBots.mockResolvedValue(list));
  const ask = vi.fn(async () => page());
  const { engine } = test;
  mockEngineCalls(engine.api, {
    // The library and the index statistics fail in all these tests, so the search has to work
    // without them.
    getLibrary: () => Promise.reject(new Error('no files')),
    tolvaSearch: ask,
    tolvaSearchStats: () => Promise.reject(new Error('no index')),
  });
  // `onSelect` resolves to whether the entry was opened. A test returns false to provoke the
  // error.
  const callbacks = { onClose: vi.fn(), onSelect: vi.fn(async () => true), onOpenSetting: vi.fn() };
  // Set after the engine has connected but before the render, so that the typing delay of the
  // window runs on the fake clock.
  vi.useFakeTimers();
  await act(async () => render(inWorkspace(<GlobalSearchModal {...callbacks} />, { engine })));
  return { ask, engine, ...callbacks };
}

/**
 * The async variant also lets promises settle between timers, so answers of the mock reach the
 * view.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
/**
 * The default of 200 ms is long enough for the search to be sent. A shorter time simulates typing
 * that goes on.
 */
async function type(text: string, ms = 200) {
  fireEvent.change(screen.getByRole('combobox'), { target: { value: text } });
  await wait(ms);
}
const options = () => screen.queryAllByRole('option').map(({ textContent }) => textContent);

beforeEach(() => {
  // jsdom does not implement this method, and the window calls it for the active row.
  HTMLElement.prototype.scrollIntoView = vi.fn();
});
afterEach(() => {
  // Unmounts while the timers are still fake, so that the window clears its timers on the clock
  // that created them.
  cleanup();
  vi.useRealTimers();
});

it('searches when typing pauses, and ignores late results of an older query', async () => {
  const { ask } = await show();
  // Holds the resolvers in the order of the calls, so the test can answer the second search before
  // the first.
  const answers: ((found: ReturnType<typeof page>) => void)[] = [];
  ask.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  await type('ka', 100);
  await type('kay', 100);
  // 200 ms have passed since the first change, but only 100 ms since the last one, which restarted
  // the delay.
  expect(ask).not.toHaveBeenCalled();
  await wait(100);
  await type('kayak');
  expect(ask.mock.calls.map(([text]: unknown[]) => text)).toEqual(['kay', 'kayak']);
  // The answer for `kayak` arrives first and the one for `kay` after it. The late answer must not
  // replace the newer rows. The scheduled thread with `isCron` is left out as well.
  await act(async () => {
    answers[1]?.(
      page(hit('newest', { messageId: 'a' }), hit('routine', { type: 'thread', isCron: true })),
    );
    answers[0]?.(page(hit('late', { messageId: 'b' })));
  });
  expect(options()).toEqual([expect.stringContaining('newest')]);
});

// 503 and 409 both mean an index that is not ready, and an abort is reported as a timeout. Other
// failures get the general text.
it.each([
  [new DOMException('', 'AbortError'), 'The response took too long.'],
  [new EngineError('', 503), 'The index is still warming up.'],
  [new EngineError('', 409), 'The index is still warming up.'],
  [new EngineError('', 500), 'Tolva temporarily cannot complete the request.'],
])(
  'shows an error when the search fails with %s, and keeps the local results',
  async (error, errorText) => {
    const { ask } = await show();
    ask.mockRejectedValue(error);
    // Matches Mira's loaded message, so one local row remains although the engine fails.
    await type('tea');
    expect(screen.getByRole('listbox').textContent).toContain(errorText);
    expect(options()).toEqual([expect.stringContaining('tea')]);
  },
);

it('loads more messages on request, until none are left', async () => {
  const { ask, onClose } = await show();
  const many = (from: number, count: number) =>
    Array.from({ length: count }, (_, at) => hit(`m${from + at}`, { messageId: `m${from + at}` }));
  // The `next` value marks the position after this page and must come back as `after` in the
  // following request.
  ask.mockResolvedValueOnce({ ...page(...many(0, 20)), next: '0.7' });
  await type('walnut');
  // 12 of the 20 hits and the row that loads more.
  expect(options()).toHaveLength(13);
  expect(screen.getByRole('listbox').textContent).toContain('20+');
  // A failed load must keep the position. The second attempt therefore asks after `0.7` again, and
  // its three hits bring the list to 20 + 3 = 23 rows.
  ask.mockRejectedValueOnce(new EngineError('', 500));
  const more = () => act(async () => fireEvent.click(screen.getByRole('option', { name: /more/ })));
  await more();
  expect(screen.getByRole('alert').textContent).toContain('Tolva temporarily cannot');
  ask.mockResolvedValueOnce(page(...many(20, 3)));
  await more();
  expect(ask).toHaveBeenLastCalledWith(
    'walnut',
    expect.objectContaining({ scope: 'messages', after: '0.7' }),
    expect.anything(),
  );
  expect(options()).toHaveLength(23);
  expect(screen.queryByRole('option', { name: /more/ })).toBeNull();
  // The row for more results is an option like the others, but choosing it must not close the
  // window.
  expect(onClose).not.toHaveBeenCalled();
});

it('shows a single message when nothing is found', async () => {
  await show();
  await type('xylophone');
  // It says that texts are searched below.
  const texts = screen.getByRole('group', { name: 'Across message text and memory' });
  const notice = screen.getByText('No matches yet');
  // The equality allows no other flag, so the notice stands before the group and does not contain
  // it.
  expect(notice.compareDocumentPosition(texts)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
  expect(document.body.textContent).not.toContain('shown above');
});

it('opens settings, bots and commands, and shows an error when opening fails', async () => {
  const { engine, onClose, onSelect, onOpenSetting } = await show();
  const before = engine.get().selection;
  const listener = vi.fn();
  // Records how often `onClose` had been called when the event arrived, which proves the order of
  // the two.
  window.addEventListener('tolva:find-in-chat-590', () => listener(onClose.mock.calls.length));

  await type('vault');
  // Opening a setting does not call `onClose` here, because closing is left to `onOpenSetting`.
  // The count stays at 0 until the command runs.
  fireEvent.click(screen.getByRole('option', { name: /Vault/ }));
  expect(onOpenSetting.mock.calls).toEqual([['vault']]);

  onSelect.mockResolvedValueOnce(false);
  await type('mira');
  await act(async () => fireEvent.click(screen.getByRole('option', { name: /Mira/ })));
  expect(screen.getByRole('alert').textContent).toContain('Could not open the result.');
  expect(onClose).not.toHaveBeenCalled();

  await type('find in chat');
  fireEvent.click(screen.getByRole('option', { name: /Find in chat/ }));
  // Lets work that was deferred with a zero delay run, such as sending the command event.
  await wait(0);
  // The window closes before the command event is sent.
  expect(listener.mock.calls).toEqual([[1]]);
  // Selecting the thread again brings the chat back if another page covers it. Only the chat
  // handles this command.
  expect(engine.get().selection).not.toBe(before);
  expect(engine.get().selection?.threadId).toBe(before?.threadId);
  // The one call came from the failed attempt to open Mira. Commands do not go through `onSelect`.
  expect(onSelect).toHaveBeenCalledTimes(1);
});

it('marks an archived chat, and restores it only after a second click', async () => {
  const { ask, onClose, onSelect } = await show();
  // The same page answers each query in this test, so the row is still there after the text
  // changes.
  ask.mockResolvedValue(
    page(hit('walnuts', { threadId: 'a', isPutAway: true }), hit('figs', { threadId: 'b' })),
  );
  await type('walnuts');
  const [row] = screen.getAllByRole('option');
  expect(row?.textContent).toContain('Archived');
  const press = (element: Element) => act(async () => fireEvent.click(element));
  await press(row as Element);
  expect(screen.getByText('This chat is in the archive.')).toBeTruthy();
  expect(onSelect).not.toHaveBeenCalled();
  // Changing the query withdraws the offer, so the next click on the row has to ask again.
  await type('walnut');
  expect(screen.queryByText('This chat is in the archive.')).toBeNull();
  await press(screen.getAllByRole('option')[0] as Element);
  await press(screen.getByRole('button', { name: 'Bring back and open' }));
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ threadId: 'a' }));
  expect(onClose).toHaveBeenCalledOnce();
});

it('opens the archive for an archived bot and for its messages', async () => {
  const { ask, onSelect, onOpenSetting } = await show();
  ask.mockResolvedValue(page(hit('walnuts', { botId: 'zora', botName: 'Zora', messageId: 'z' })));
  await type('zora');
  // The bot is found locally and the message by the engine. Both count as archived, because the
  // message belongs to a hidden bot.
  expect(options()).toEqual([
    expect.stringMatching(/^Zora.*Archived/),
    expect.stringMatching(/^walnuts.*Archived/),
  ]);
  expect(screen.queryByRole('button', { name: /^Search inside/ })).toBeNull();
  // Neither row can be opened in the chat, so both lead to the archive in the settings.
  for (const option of screen.getAllByRole('option')) fireEvent.click(option);
  expect(onOpenSetting.mock.calls).toEqual([['archive676'], ['archive676']]);
  expect(onSelect).not.toHaveBeenCalled();
});

it('numbers bots with the same name, also in the results for their messages', async () => {
  // The mock returns no hits here, so the rows come from the names and loaded messages of these
  // bots.
  const sameNames = ['a', 'b'].map((id) =>
    makeBot(id, { name: 'Mira', messages: [makeMessage(`of ${id}`, 1, { text: 'walnuts' })] }),
  );
  await show([...sameNames, makeBot('c', { name: 'Miranda' })]);
  await type('mira');
  // Seven characters are enough to see the number: the first Mira keeps her plain name, followed
  // by the type `Bot`, and the second becomes `Mira(2)`. Miranda is a different name and gets
  // none.
  expect(options().map((text) => text?.slice(0, 7))).toEqual(['MiraBot', 'Mira(2)', 'Miranda']);
  await type('walnuts');
  expect(options()).toEqual([
    expect.stringMatching(/^MiraMain.*Mira · Message/),
    expect.stringMatching(/^Mira\(2\)Main.*Mira · Message/),
  ]);
});
