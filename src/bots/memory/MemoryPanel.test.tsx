/*
 * Tests the memory window and the read-only overview through what the user sees, with the engine's
 * calls replaced by mocks. `makeCalls` builds an engine with two bots and hands back the mocks,
 * and its `show` opens the window or closes and opens it again. A test then clicks and types
 * through the small helpers and checks the screen as well as the arguments that reached the
 * engine. Drafts and the note found by the search are kept in stores outside the components, so
 * they outlive a closed window, and several tests depend on that.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { type ApiResult, failureResult } from '../../engine/callApi';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { MemoryListing } from '../../engine/endpoints/memory';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { makeBot } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { foundNote } from '../../shell/stores/foundNote';
import { fakeEngine, pending } from '../../shell/stores/testing/fakes';
import { MemoryOverview } from './MemoryOverview';
import { MemoryPanel } from './MemoryPanel';

// Unmounting also runs the effect cleanups of the panel, such as the one that resets the note
// found by the search.
afterEach(cleanup);

const ok = <Value,>(value: Value): ApiResult<Value> => ({ ok: true, value });
/**
 * The error and the body are spread last, so they replace whatever `failureResult` put there for
 * an empty body.
 */
const refused = (status: number, error = '', body = {}) => ({
  ...failureResult(status, {}),
  ...{ error, body },
});

/**
 * The logs are listed from the older day to the newer one, so that a test can tell that the tab
 * turns the order round. The single topic `travel` also serves as the name that a new topic must
 * not repeat.
 */
const listing: MemoryListing = {
  index: { lines: 3, bytes: 2048, maxLines: 200, maxBytes: 24_576, truncated: false },
  topics: [{ path: 'memory/travel.md', name: 'travel', bytes: 1, modifiedAt: 1 }],
  logs: ['2026-01-02', '2026-01-05'].map((name) => ({
    ...{ path: `memory/log/${name}.md`, name, bytes: 1, modifiedAt: 1 },
  })),
};
/**
 * The hash `h1` is what a save is expected to send back as the version the edit was based on.
 */
const file = (text: string, hash = 'h1') => ok({ path: 'MEMORY.md', text, hash, exists: true });

/**
 * Counts up over the whole file and is never reset, because a repeated bot id would bring back the
 * drafts of an earlier test.
 */
let count = 0;
/** Each test uses another bot, because unsaved drafts survive unmounting. */
function makeCalls(calls: Record<string, ReturnType<typeof vi.fn>> = {}) {
  count += 1;
  // The mocks given by a test come last and replace the defaults of the same name. The defaults
  // are enough to open the window: a listing and a main note with the text `Likes tea`.
  const all = {
    getMemoryListing: vi.fn(async () => ok(listing)),
    readMemoryFile: vi.fn(async () => file('Likes tea')),
    ...calls,
  };
  const bots = [makeBot(`bot-${count}`, { name: 'Ada' }), makeBot('other', { name: 'Max' })];
  // The first bot is the selected one and there is no `selection`, so the panel falls back to
  // `selectedBot`.
  const values = { bots, allBots: bots, selectedBot: bots[0], selection: null };
  const engine = Object.assign(fakeEngine(values).state, {
    api: mockEngineCalls(new EngineClient(), all),
  });
  // Unmounts the earlier window first, so a second call acts like closing and reopening it with
  // the same engine and the same stores.
  const show = async () => {
    cleanup();
    render(inWorkspace(<MemoryPanel />, { engine }));
    // An empty async `act` lets the answers of the mocks arrive and render before the test goes
    // on.
    await act(async () => {});
  };
  return { ...all, engine, botId: `bot-${count}`, show };
}

/**
 * Takes the first match, because several elements may have the same name. The async `act` waits
 * for the promises that the click has started, as long as they are already able to settle.
 */
const press = (name: string | RegExp, role = 'button') =>
  act(async () => {
    fireEvent.click(screen.getAllByRole(role, { name })[0] as HTMLElement);
  });
/**
 * Replaces the whole value of the field, as `fireEvent.change` does not type key by key.
 */
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
const main = 'Text of file MEMORY.md';
const textIn = (label: string) => screen.getByLabelText<HTMLTextAreaElement>(label).value;
const isDisabled = (name: string) =>
  screen.getByRole<HTMLButtonElement>('button', { name }).disabled;

// A failed read and a missing file must look different. After a 500 there is no editor, since an
// empty one would invite the user to overwrite a text they have not seen. After a 404 the editor
// opens for a new file, with nothing to save yet.
it('does not offer to save over a note that could not be loaded', async () => {
  const readMemoryFile = vi.fn().mockResolvedValueOnce(refused(500, 'Closed'));
  const { show } = makeCalls({ readMemoryFile });
  await show();
  expect(screen.getByText("Couldn't read: Closed")).toBeTruthy();
  expect(screen.queryByRole('textbox')).toBeNull();
  expect(screen.queryByRole('button', { name: 'Save' })).toBeNull();

  readMemoryFile.mockResolvedValueOnce(refused(404));
  await press('Retry');
  expect(screen.getByText('new file')).toBeTruthy();
  expect(isDisabled('Save')).toBe(true);
});

it('keeps the input across tabs, windows and conflicts until one version is selected', async () => {
  // This body of the 409 carries the text and the hash that the server has now. It stays the
  // default answer, so each write is refused unless a single answer is queued before it.
  const other = { current: 'Likes coffee', currentHash: 'h2' };
  const writeMemoryFile = vi.fn(async () => refused(409, 'changed', other));
  const { show, botId, readMemoryFile } = makeCalls({ writeMemoryFile });
  await show();
  // The listing has 2048 of 24,576 bytes, and division by 1024 gives the expected 2 of 24 KB.
  expect(document.querySelector('[data-mem590-limit]')?.textContent).toMatch(
    /^3 of 200 lines · 2 of 24 KB/,
  );
  type(main, 'Likes milk');
  await press('Themes', 'tab');
  await press('MEMORY.md', 'tab');
  await show();
  // The single read shows that neither the change of tabs nor the reopened window fetched the note
  // again while there was a draft.
  expect([textIn(main), readMemoryFile.mock.calls.length]).toEqual(['Likes milk', 1]);
  await press('Save');
  // The first attempt is based on `h1`, the hash that came with the loaded note. The refusal shows
  // the server's text beside the user's text and replaces nothing.
  expect(writeMemoryFile).toHaveBeenLastCalledWith(botId, 'MEMORY.md', 'Likes milk', 'h1');
  expect(screen.getByRole('region', { name: 'Server version' }).textContent).toMatch(/coffee/);
  expect(textIn(main)).toBe('Likes milk');

  // Some engines send no hash, so the versions cannot be compared.
  writeMemoryFile.mockResolvedValueOnce(refused(409, 'changed', { current: 'Likes juice' }));
  // Overwriting sends the hash from the latest refusal, here `h2`, so that it counts as a reply to
  // the version the user has just seen. The answer queued above is used up by this click.
  await press('Save mine over it');
  expect(writeMemoryFile).toHaveBeenLastCalledWith(botId, 'MEMORY.md', 'Likes milk', 'h2');
  await press('Save mine over it');
  expect(writeMemoryFile).toHaveBeenLastCalledWith(botId, 'MEMORY.md', 'Likes milk', '');
  // The write before this one got the default refusal again, so the server's version is back to
  // `Likes coffee` and not `Likes juice`. Taking it leaves nothing unsaved, which is why Save is
  // disabled.
  await press('Use server version');
  expect([textIn(main), isDisabled('Save')]).toEqual(['Likes coffee', true]);
});

it('reports an unsaved text when closing, and restores it after a reload', async () => {
  const { show, botId } = makeCalls();
  const toast = vi.fn();
  const stop = onPageEvent('tolva:r20a-toast', toast);
  await show();
  // Closing without an edit must stay silent, so this check comes before anything is typed.
  cleanup();
  expect(toast).not.toHaveBeenCalled();
  await show();
  type(main, 'Likes milk');
  cleanup();
  expect(toast.mock.lastCall?.[0].text).toMatch(/not saved. They wait/);
  stop();

  // Dropping the module cache makes the import build a new draft store, as a page reload would.
  // The text can then come only from the session storage and not from the memory of the old store.
  vi.resetModules();
  const { drafts } = await import('./drafts');
  expect(drafts.get()[`${botId} MEMORY.md`]?.text).toBe('Likes milk');
  // Signing out has to empty the stored drafts as well, or the next user of the same tab would
  // find them.
  window.dispatchEvent(new CustomEvent('tolva:signed-out', { detail: { reason: 'signed-out' } }));
  expect(sessionStorage.getItem('tolva-memory-drafts')).toBe('{}');
});

// Each tab must tell a failed request from an empty answer, so every check for the error is paired
// with one for the missing empty text.
it('shows errors instead of empty lists, and loads again when the tab changes', async () => {
  const gone = refused(500, 'Gone');
  const getMemoryListing = vi.fn().mockResolvedValue(gone);
  const [getMemoryJournal, getTeamMemory] = [vi.fn(async () => gone), vi.fn(async () => gone)];
  const { show } = makeCalls({ getMemoryListing, getMemoryJournal, getTeamMemory });
  await show();
  await press('Themes', 'tab');
  expect(screen.getByText('Memory unavailable: Gone')).toBeTruthy();
  // The placeholder for loading ends with the first answer, even if that answer is an error.
  expect(screen.queryByLabelText('Reading memory')).toBeNull();
  expect(screen.queryByText(/^No topics yet/)).toBeNull();
  await press('History', 'tab');
  expect(screen.getByText('Memory journal unavailable: Gone')).toBeTruthy();
  expect(screen.queryByText(/^No memory changes/)).toBeNull();
  await press('Team memory', 'tab');
  expect(screen.getByText('Team memory unavailable: Gone')).toBeTruthy();
  expect(screen.queryByText(/is empty/)).toBeNull();
  // Nothing asks for a retry here. Selecting the tab loads the listing again, and the success both
  // fills the list and removes the earlier error.
  getMemoryListing.mockResolvedValue(ok(listing));
  await press('Themes', 'tab');
  expect(screen.getByText('travel')).toBeTruthy();
  expect(screen.queryByRole('alert')).toBeNull();
});

it('keeps text that was typed while the previous text was being saved', async () => {
  // A promise that the test settles by hand keeps the save running while more text is typed.
  const answer = pending<ApiResult<object>>();
  const { show, getMemoryListing } = makeCalls({ writeMemoryFile: vi.fn(() => answer.promise) });
  await show();
  type(main, 'Likes milk');
  await press('Save');
  type(main, 'Likes milk and honey');
  // The server confirms only `Likes milk`. The field must keep the longer text, and Save stays
  // enabled because that text differs from the confirmed one.
  await act(async () => answer.resolve(file('Likes milk', 'h2')));
  expect(screen.getByText('Saved')).toBeTruthy();
  expect([textIn(main), isDisabled('Save')]).toEqual(['Likes milk and honey', false]);
  // The first call came from opening the window and the second from the finished save, which
  // changes the sizes and times in the listing.
  expect(getMemoryListing).toHaveBeenCalledTimes(2);
});

it('creates a topic with a unique name, and lists it before it is saved', async () => {
  const { show, readMemoryFile } = makeCalls();
  await show();
  await press('Themes', 'tab');
  // A name without Latin letters brings up the hint about allowed names.
  type('New topic name', 'Поездки');
  expect(screen.getByText(/^Latin letters/)).toBeTruthy();
  type('New topic name', 'Travel');
  // `Travel` differs from the existing `travel` only in its capital letter, yet it counts as
  // taken.
  expect(isDisabled('Create')).toBe(true);
  // The new file does not exist on the server, so its first read has to be a 404. The cast is
  // needed because the mock's type was inferred from its successful answer.
  readMemoryFile.mockResolvedValueOnce(refused(404) as never);
  type('New topic name', 'My garden');
  await press('Create');
  // `My garden` has become the path `memory/my-garden.md`. The note is in no listing yet, so its
  // row can come only from the unsaved draft.
  type('Text of file memory/my-garden.md', 'Beans');
  await press('travel');
  // A pattern is used because the row also carries the mark for unsaved text beside the name.
  await press(/^my-garden/);
  expect(textIn('Text of file memory/my-garden.md')).toBe('Beans');

  await press('Daily logs', 'tab');
  const days = [...document.querySelectorAll('[data-mem590-log]')];
  expect(days.map(({ textContent }) => textContent)).toEqual(['2026-01-05', '2026-01-02']);
});

it('reverts a change after a confirmation, unless the note has changed since', async () => {
  // Both entries share these fields. They differ in the author, in the diff and in whether the
  // change can still be reverted.
  const change = { path: 'MEMORY.md', at: 1, kind: 'updated', added: 1, removed: 2, via: '' };
  const entries = [
    { ...change, id: 'a', actor: 'user', diff: '+Likes milk', canRevert: true },
    { ...change, id: 'b', actor: 'helper', diff: '', canRevert: false, why: 'Changed since' },
  ];
  const revertMemoryChange = vi.fn(async () => refused(409));
  const getMemoryJournal = vi.fn(async () => ok(entries));
  const { show } = makeCalls({ getMemoryJournal, revertMemoryChange });
  await show();
  await press('History', 'tab');
  // The end of the second pattern matters: nothing follows the reason, so that row offers no
  // button to restore it.
  const rows = screen.getAllByRole('listitem').map(({ textContent }) => textContent);
  expect(rows[0]).toMatch(/MEMORY\.mdyou.*What changed \+1 −2\+Likes milk/s);
  expect(rows[1]).toMatch(/MEMORY\.mdbot.*\+1 −2Changed since$/s);
  // Restoring takes two clicks, and the first only asks for confirmation. Entry `a` is the only
  // one with the button.
  const restore = async () => {
    await press('Restore as it was');
    await press('Yes, restore');
  };
  await restore();
  // A refused revert changes nothing, so the journal is not loaded again and the count stays at 1.
  // A successful one loads it a second time.
  expect(screen.getByRole('alert').textContent).toMatch(/restore it manually/);
  expect(getMemoryJournal).toHaveBeenCalledTimes(1);
  revertMemoryChange.mockResolvedValueOnce(ok({}) as never);
  await restore();
  expect(screen.getByRole('status').textContent).toBe('Note restored: MEMORY.md');
  expect(getMemoryJournal).toHaveBeenCalledTimes(2);
});

it('after a conflict in the team memory, the edit continues from the newer entry', async () => {
  // The same entry exists in two revisions, and only the detail and the revision number differ.
  const anna = { id: 'a', kind: 'person', name: 'Anna', detail: 'Accountant', aliases: [] };
  const entry = { ...anna, status: 'accepted', revision: 1, pinned: false, updatedAt: 1 };
  const newer = { ...entry, detail: 'On leave', revision: 2 };
  const getTeamMemory = vi.fn(async () => ok({ label: '', entries: [entry] }));
  const patchTeamMemory = vi.fn(async () => refused(409));
  const { show } = makeCalls({ getTeamMemory, patchTeamMemory });
  await show();
  await press('Team memory', 'tab');
  // A name of spaces counts as empty, so Add stays disabled although the other field is filled.
  type('Name', '  ');
  type('What matters to know', 'x');
  expect(isDisabled('Add')).toBe(true);

  await press('Edit');
  type('What matters to know', ' Back in May ');
  // This answer is queued for the reload that follows the conflict. It brings revision 2 into the
  // list while the first save was still based on revision 1.
  getTeamMemory.mockResolvedValueOnce(ok({ label: '', entries: [newer] }));
  await press('Save');
  expect(screen.getByRole('alert').textContent).toMatch(/^Someone already changed this note/);
  expect(screen.getByText('On leave')).toBeTruthy();
  // Edit is pressed without typing anything again. The text from before the conflict must survive,
  // while the expected revision moves from 1 to 2, and the spaces around the text are cut off
  // before it is sent.
  await press('Edit');
  patchTeamMemory.mockResolvedValueOnce(ok([newer]) as never);
  await press('Save');
  expect(patchTeamMemory).toHaveBeenLastCalledWith('', 'a', {
    ...{ expectedRevision: 2, kind: 'person', name: 'Anna', detail: 'Back in May' },
  });
  expect(textIn('What matters to know')).toBe('');

  await press('Edit');
  // `fireEvent.click` does not move the focus, so the button is focused by hand. The button
  // disappears on cancelling, and the focus has to land on the name field instead of being lost.
  screen.getByRole('button', { name: 'Cancel' }).focus();
  await press('Cancel');
  expect(textIn('Name')).toBe('');
  expect(document.activeElement).toBe(screen.getByLabelText('Name'));
});

it('keeps an unfinished team memory entry until the window is opened again', async () => {
  const getTeamMemory = vi.fn(async () => ok({ label: '', entries: [] }));
  const { show } = makeCalls({ getTeamMemory });
  await show();
  await press('Team memory', 'tab');
  type('Name', 'Garden');
  // The reopened window starts at the main note, so the tab has to be selected again before the
  // draft can be checked.
  await show();
  await press('Team memory', 'tab');
  expect(textIn('Name')).toBe('Garden');

  // Signing out clears this draft too, though reopening the window alone does not.
  emitPageEvent('tolva:signed-out', { reason: 'signed-out' });
  await show();
  await press('Team memory', 'tab');
  expect(textIn('Name')).toBe('');
});

it('the overview shows only the memory of the selected bot', async () => {
  // The first bot's answer is held back until the other bot has been chosen, which makes it arrive
  // too late on purpose.
  const slow = pending<object>();
  const topics = [{ path: 'memory/a.md', name: 'a', modifiedAt: 1 }];
  const ofOther = Promise.resolve({ text: '', truncated: true, topics });
  const getMemory = vi.fn((id: string) => (id === 'other' ? ofOther : slow.promise));
  const { engine } = makeCalls({ getMemory });
  render(inWorkspace(<MemoryOverview />, { engine }));
  type('Assistant', 'other');
  await act(async () => {});
  // The late answer belongs to a bot that is no longer shown and must not replace the newer one.
  // The other bot has an empty text that is also marked as cut, so both messages are expected.
  await act(async () => slow.resolve({ text: 'Of the first', truncated: false, topics: [] }));
  expect(screen.getByText('No records yet')).toBeTruthy();
  expect(screen.getByText(/some text did not fit/)).toBeTruthy();

  cleanup();
  const none = fakeEngine({ bots: [], selectedBot: null });
  render(inWorkspace(<MemoryOverview />, { engine: none.state }));
  expect(screen.getByText('Choose an assistant')).toBeTruthy();
  expect(isDisabled('Update')).toBe(true);
});

it('opens the note that was selected in the search', async () => {
  const { botId, readMemoryFile, show } = makeCalls();
  // The note has to name the same bot as the panel, otherwise the path is ignored and the main
  // note opens.
  foundNote.set({ note: { botId, path: 'memory/travel.md' } });
  await show();
  expect(readMemoryFile).toHaveBeenCalledWith(botId, 'memory/travel.md');
  // Selecting a tab drops the found path, so the logs start with no day chosen. Reopening the
  // window goes to the main note, because closing it has cleared the store.
  await press('Daily logs', 'tab');
  expect(screen.getByText('Choose a day on the left.')).toBeTruthy();
  await show();
  expect(readMemoryFile).toHaveBeenLastCalledWith(botId, 'MEMORY.md');
});
