/*
 * Checks the folder list through its visible effects: requests sent, messages shown, focus and
 * remembered state. Folder changes go through a mocked send590, while thread actions and paging go
 * through a mocked request. The first three tests share the show helper, and the last two build
 * their own engine because they need more of its state.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import type { Session } from '../../../engine/records/types';
import { makeBot, makeThread, session } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { ThreadFolders } from './ThreadFolders';

// Collapsed folders are remembered in local storage, so without this a folder closed in one test
// would start closed in the next.
beforeEach(() => window.localStorage.clear());
afterEach(cleanup);

const bot = makeBot('ada', {
  projects: [
    { id: 'travel', name: 'Travel', emoji: '🚂' },
    { id: 'home', name: 'Home', emoji: '' },
  ],
});
/**
 * One thread in an existing folder, one whose folder id matches no folder of the bot, and one
 * without a folder.
 */
const tasks = [
  makeThread('Lisbon', { projectId: 'travel' }),
  makeThread('Lost', { projectId: 'gone' }),
  makeThread('Loose'),
];

/**
 * The default answer is a success. Tests of failures pass a function that throws or that answers
 * with ok set to false.
 */
function show(send590 = vi.fn(async () => ({ ok: true, status: 200, body: {} }))) {
  const refreshBots = vi.fn(async () => []);
  const engine = { api: { send590 }, refreshBots } as unknown as EngineState;
  const element = (
    <ThreadFolders
      bot={bot}
      tasks={tasks}
      showUnfiled={false}
      renderThread={({ threadId }) => <span>{threadId}</span>}
    />
  );
  return { ...render(inWorkspace(element, { engine })), send590, refreshBots };
}

/**
 * A simulated click does not move the focus as a real one does. The button is focused first so
 * that the tests can check where the focus returns.
 */
function press(name: string) {
  const button = screen.getByRole('button', { name });
  button.focus();
  fireEvent.click(button);
}
const focused = () => document.activeElement?.getAttribute('aria-label');

it('moves an unfiled thread into a folder, and remembers a collapsed folder', async () => {
  const { send590, refreshBots, unmount } = show();
  press('Move a conversation into folder Travel');
  const picker = screen.getByLabelText('Which conversation to move');
  const offered = [...picker.querySelectorAll('option')].map(({ textContent }) => textContent);
  // Lost is offered like Loose, because a thread in an unknown folder counts as unfiled. Lisbon is
  // missing, as it already has a folder.
  expect(offered).toEqual(['Choose a conversation…', 'Lost', 'Loose']);
  fireEvent.change(picker, { target: { value: 'Lost' } });
  await screen.findByText('Conversation moved to folder');
  // The picker is gone by now, and the focus is back on the button that opened it.
  expect(focused()).toBe('Move a conversation into folder Travel');
  expect(send590).toHaveBeenCalledWith('/api/bots/ada/tasks/Lost', {
    method: 'PATCH',
    body: '{"projectId":"travel"}',
  });
  // A successful move refreshes the bots once. The mock leaves the task list unchanged, so Lisbon
  // is still the only thread in Travel below.
  expect(refreshBots).toHaveBeenCalledOnce();

  fireEvent.click(screen.getByText('🚂 Travel'));
  expect(screen.queryByText('Lisbon')).toBeNull();
  // Mounting again drops the component's state, so only stored data can keep the folder closed.
  unmount();
  show();
  expect(screen.queryByText('Lisbon')).toBeNull();
  // The hint comes from Home, which is open and has no threads. A closed folder shows no hint, so
  // exactly one is found.
  expect(screen.getByText(/^Empty/)).toBeTruthy();
});

it('keeps the typed folder name when saving fails', async () => {
  // Fails by throwing, as opposed to the later test where the engine answers with an error status.
  const offline = vi.fn(async () => {
    throw new EngineError('Engine unreachable', 0, 'offline_mode');
  });
  show(offline as never);
  press('New folder');
  const field = screen.getByLabelText<HTMLInputElement>('Folder name');
  const create = screen.getByRole<HTMLButtonElement>('button', { name: 'Create' });
  // A name of spaces alone is not accepted, so the button stays disabled although the field is not
  // empty.
  fireEvent.change(field, { target: { value: '   ' } });
  expect(create.disabled).toBe(true);
  fireEvent.change(field, { target: { value: 'Garden' } });
  fireEvent.click(create);
  expect((await screen.findByRole('alert')).textContent).toBe("Didn't work: offline");
  // After the failure the form is still there with its text, and the button works again for
  // another attempt.
  expect([field.value, field.isConnected, create.disabled]).toEqual(['Garden', true, false]);
  fireEvent.keyDown(field, { key: 'Escape' });
  // Escape removes the form and returns the focus to the button that opened it.
  expect([field.isConnected, focused()]).toEqual([false, 'New folder']);
});

it('shows an error when the maximum number of folders is reached', async () => {
  // The message shown is chosen by the code. The engine's own sentence does not contain the text
  // expected below, so passing it through would fail the test.
  const body = { code: 'too_many_folders', error: { message: 'There is room for 2 folders.' } };
  show(vi.fn(async () => ({ ok: false, status: 409, body })) as never);
  press('New folder');
  fireEvent.change(screen.getByLabelText('Folder name'), { target: { value: 'Garden' } });
  press('Create');
  expect((await screen.findByRole('alert')).textContent).toContain('no room for another folder');
});

it('renames and archives a thread from its row in the list', async () => {
  const request = vi.fn(async (_path: string, _init: RequestInit) => ({}));
  // The engine's state holds other threads than the list, which gets just Loose. This leaves one
  // row, so the button names below are unambiguous.
  const bots = [{ ...bot, tasks }];
  const { state } = fakeEngine({ bots, session: { ...session, scopes: ['admin'] } as Session });
  const engine = { ...state, api: { request } } as unknown as EngineState;
  const rows = (
    <ThreadFolders
      bot={bot}
      tasks={[makeThread('Loose')]}
      renderThread={({ threadId }) => <span>{threadId}</span>}
    />
  );
  render(inWorkspace(rows, { engine }));
  press('Rename chat');
  const field = screen.getByLabelText('Chat name');
  // The surrounding spaces must be gone in the request, which sends the title as Lisbon.
  fireEvent.change(field, { target: { value: ' Lisbon ' } });
  fireEvent.submit(field);
  await vi.waitFor(() => expect(screen.queryByLabelText('Chat name')).toBeNull());
  press('Archive chat');
  // Renaming sends one request and archiving two: the change itself and a read of the thread's
  // metadata.
  await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(3));
  const [renamed, archived, metadataCall] = request.mock.calls;
  expect([renamed?.[1].body, archived?.[1].body]).toEqual([
    '{"title":"Lisbon"}',
    '{"archived":true}',
  ]);
  // Restoring is also offered for a thread that was never opened.
  expect(metadataCall?.[0]).toBe('/api/bots/ada/threads/Loose');
});

it('loads more threads until all are listed', async () => {
  // A page without a cursor is the last one, so hasMore is derived from the cursor and the two
  // cannot disagree.
  const page = (name: string, nextBefore: string | null) => ({
    threads: [makeThread(name)],
    nextBefore,
    hasMore: nextBefore !== null,
  });
  // The first request has no cursor and gets Loose with the cursor x. A path that contains the
  // word before asks for older threads and gets the final page.
  const request = vi.fn(async (path: string) =>
    path.includes('before') ? page('Oldest', null) : page('Loose', 'x'),
  );
  // The bot reports 2000 open threads but brings only three, so there are more to load.
  const rich = { ...bot, tasks, threadCounts: { open: 2000 } } as typeof bot;
  const engine = Object.assign(fakeEngine({ selection: null, session: null }).state, {
    api: { request },
  }) as unknown as EngineState;
  const renderThread = ({ threadId }: { threadId: string }) => <span>{threadId}</span>;
  render(
    inWorkspace(<ThreadFolders bot={rich} tasks={tasks} renderThread={renderThread} />, { engine }),
  );
  // Waits for the button, as it need not be there right after the first render.
  fireEvent.click(await screen.findByRole('button', { name: 'Load 40 more' }));
  expect(await screen.findByText('Oldest')).toBeTruthy();
  // Loose is in the bot's tasks and also in the first page, yet it must be listed once.
  expect(screen.getAllByText('Loose')).toHaveLength(1);
  // The second page had no cursor, so nothing is left to load and the button disappears.
  expect(screen.queryByRole('button', { name: 'Load 40 more' })).toBeNull();
});
