/*
 * Renders the files tab with a fake engine and checks which files can be opened, and what happens
 * to the list and the preview when the bot or the list changes. The library is loaded before each
 * test starts, and the tests then switch bots through `engine.set` or press buttons by their
 * labels.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import { normalizeLibrary } from '../../engine/records/workspaceLibrary';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine, pending } from '../../shell/stores/testing/fakes';
import { FilesTab } from './FilesTab';

/**
 * Covers the possible combinations: `a.txt` was sent and is in a folder, `a.pdf` was just sent,
 * and `b.txt` and `c.txt` are just in folders. `c.txt` has no thread, so it is grouped apart from
 * the main chat.
 */
const library = normalizeLibrary({
  files: [
    {
      threadId: 't',
      messageId: 'm',
      attachments: [{ kind: 'file', name: 'a.txt', path: '/w/a.txt' }],
    },
    {
      threadId: 't',
      messageId: 'm',
      attachments: [{ kind: 'file', name: 'a.pdf', path: '/w/a.pdf' }],
    },
  ],
  folderFiles: [
    { path: '/w/a.txt', threadId: 't' },
    { path: '/w/old/b.txt', threadId: 't' },
    { path: '/c.txt' },
  ],
});
const bot = (id: string) => ({ id, threadId: 't', tasks: [] });

const downloadMessageFile = vi.fn();
const getLibrary = vi.fn();
let engine: ReturnType<typeof fakeEngine>;

beforeEach(async () => {
  engine = fakeEngine({ selectedBot: bot('b') } as never);
  const { api } = fakeClient();
  getLibrary.mockResolvedValue(library);
  mockEngineCalls(api, { getLibrary, downloadMessageFile });
  Object.assign(engine.state, { api });
  render(inWorkspace(<FilesTab />, { engine: engine.state }));
  // Waits until the library is shown, so that the tests do not start during loading.
  await screen.findByText('a.pdf');
});
afterEach(cleanup);

/**
 * The asynchronous `act` also lets promises that are already settled update the page before the
 * test continues.
 */
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
const answer = (text: string) => ({
  blob: new Blob([text], { type: 'text/plain' }),
  filename: 'x',
});

it('opens folder files that were also sent in a chat, and only lists the others', async () => {
  const names = () =>
    [...document.querySelectorAll('[data-files590-folders] .files590-row')].map(
      ({ textContent }) => textContent,
    );
  // The number at the end is the file count of the folder, joined to its name by `textContent`.
  expect(names()).toEqual(['Main chat2', 'Thread1']);
  await press('Main chat2');
  // Folders come before files, and `old` is still closed, so its file is not listed.
  expect(names()).toEqual(['Main chat2', 'old', 'a.txt', 'Thread1']);
  await press('old');
  expect(names()[2]).toBe('b.txtlist only');
  // One button belongs to the list of sent files and the other to the folder.
  expect(screen.getAllByRole('button', { name: 'Open a.txt' })).toHaveLength(2);
  expect(screen.queryByRole('button', { name: 'Open a.pdf' })).toBeNull();
});

it('does not list the files of the previous bot while those of another one load', async () => {
  // A promise that does not settle keeps the tab loading, so files left over from the previous bot
  // would be visible.
  getLibrary.mockReturnValue(new Promise(() => {}));
  await act(async () => engine.set({ selectedBot: bot('c') } as never));
  expect(screen.queryByText('a.pdf')).toBeNull();
});

it('closes the file preview when the list is refreshed or another bot is selected', async () => {
  // One character more than the preview shows, which proves that long texts are cut at 100,000.
  downloadMessageFile.mockResolvedValue(answer('x'.repeat(100_001)));
  await press('Open a.txt');
  expect(document.querySelector('[data-files590-text]')?.textContent).toHaveLength(100_000);
  await press('Refresh files');
  expect(document.querySelector('[data-files590-previewing]')).toBeNull();

  downloadMessageFile.mockRejectedValue(new EngineError('Gone', 404));
  await press('Open a.txt');
  expect(screen.getByRole('alert')).toBeTruthy();
  // Settled by the test after the bot was switched, to imitate a download that finishes too late.
  const late = pending<ReturnType<typeof answer>>();
  downloadMessageFile.mockReturnValue(late.promise);
  await press('Open a.txt');
  // A new attempt removes the error of the previous one before its own result is known.
  expect(screen.queryByRole('alert')).toBeNull();
  await act(async () => engine.set({ selectedBot: bot('c') } as never));
  await act(async () => late.resolve(answer('of the other bot')));
  expect(document.querySelector('[data-files590-previewing]')).toBeNull();
  // Switching the bot also ends the pending state, otherwise the buttons would stay disabled.
  expect(screen.getByRole('button', { name: 'Open a.txt' })).toHaveProperty('disabled', false);
});
