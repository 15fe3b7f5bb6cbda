// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { expect, it, vi } from 'vitest';
import { OutboxStore } from '../../composer/outbox/OutboxStore';
import { originScopeHash } from '../server/originScopeHash';
import { needsReload, saveChosenServer, switchWorkspace } from './switchWorkspace';

const desk = 'https://desk.example.org';
const study = 'https://study.example.org';

/**
 * Acts as a page load after this server was chosen. `seen` is a copy of localStorage from the
 * moment `switchWorkspace` returns its promise, so it shows only the synchronous part of the
 * switch.
 */
async function visit(server: string): Promise<void> {
  saveChosenServer(server);
  const exchanged = switchWorkspace();
  // Read before the promise resolves, because the client also reads the storage immediately.
  seen = { ...localStorage };
  await exchanged;
}
let seen: Record<string, string>;

const waitingFor = async (accountId: string) => {
  const store = await OutboxStore.open();
  const all = await store.list();
  store.close();
  return all
    .filter((message) => message.accountId === undefined || message.accountId === accountId)
    .map(({ text }) => text);
};

async function leaveMessage(text: string, accountId?: string): Promise<void> {
  const store = await OutboxStore.open();
  await store.enqueue({ botId: 'b', threadId: 't', text, ...(accountId && { accountId }) });
  store.close();
}

it('restores drafts and messages only for the server they were written for', async () => {
  await visit(desk);
  localStorage.setItem('tolva.ui.lang', 'ru');
  localStorage.setItem('draft', 'for the desk');
  // This key starts with "tolva" but does not match `SHARED_KEYS`, so it is stashed with the
  // desk's data. "tolva.ui.lang" matches and stays.
  sessionStorage.setItem('tolva-follow-ups-v1', 'later');
  await leaveMessage('signed', 'Phone');
  await leaveMessage('unsigned');

  await visit(study);
  expect(seen).toMatchObject({ 'tolva.ui.lang': 'ru' });
  expect(seen).not.toHaveProperty('draft');
  expect(sessionStorage.getItem('tolva-follow-ups-v1')).toBeNull();
  // Covers the unsigned message too: its account id is now the desk's address and a space, no
  // longer undefined.
  expect(await waitingFor('Phone')).toEqual([]);
  await leaveMessage('for the study', 'Phone');
  localStorage.setItem('draft', 'for the study');

  await visit(desk);
  expect(seen.draft).toBe('for the desk');
  expect(sessionStorage.getItem('tolva-follow-ups-v1')).toBe('later');
  expect(await waitingFor('Phone')).toEqual(['signed', 'unsigned']);
  // The messages already belong to the desk, so `swapMessages` must not run again: it would put
  // the address before "Phone" and hide the message.
  await visit(desk);
  expect(await waitingFor('Phone')).toEqual(['signed', 'unsigned']);
});

it('completes a switch that a closed page has interrupted', async () => {
  await visit(desk);
  await leaveMessage('for the desk alone', 'Phone');
  saveChosenServer(study);
  // Throws after the synchronous part: the page's storage already belongs to the study, but the
  // messages key still names the desk. The next call therefore skips `swapStorage` and only moves
  // the messages.
  const open = vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new Error('The page was closed.');
  });
  await expect(switchWorkspace()).rejects.toThrow();
  open.mockRestore();
  await switchWorkspace();
  expect(await waitingFor('Phone')).not.toContain('for the desk alone');
});

it.each([60, 100])(
  'loses no data when localStorage has room for only %i more characters',
  async (left) => {
    await visit(desk);
    localStorage.setItem('bookmarks', 'x'.repeat(1000));
    localStorage.setItem('draft', 'for the desk');
    const room = JSON.stringify(localStorage).length + left;
    // Taken before the spy replaces it, because the mock would otherwise call itself.
    const setItem = Storage.prototype.setItem;
    const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (
      this: Storage,
      key,
      value,
    ) {
      // Counts the key with an empty value, so overwriting an entry is charged only for its new
      // value.
      const others = JSON.stringify({ ...this, [key]: '' }).length;
      if (others + value.length > room) throw new DOMException('', 'QuotaExceededError');
      setItem.call(this, key, value);
    });
    // The switch may succeed, or `swapStorage` may put everything back and return false. Both
    // values must be there after the second visit in either case.
    await visit(study);
    await visit(desk);
    full.mockRestore();
    expect(localStorage).toMatchObject({ bookmarks: 'x'.repeat(1000), draft: 'for the desk' });
  },
);

it('restores data that an earlier version has saved', async () => {
  const hash = originScopeHash('https://old.example.org');
  // One list of entries per storage area, in the order of `storageAreas`: first localStorage, then
  // sessionStorage.
  const packed = JSON.stringify([[['draft', 'old']], [['edit', 'in the tab']]]);
  localStorage.setItem(`tolva.mobile.left_workspace.v1:${hash}`, packed);
  await visit('https://old.example.org');
  expect(seen.draft).toBe('old');
  expect(sessionStorage.getItem('edit')).toBe('in the tab');
});

it('requires a reload when the page data belongs to the previous server', async () => {
  await visit(desk);
  expect(needsReload(desk)).toBe(false);
  // The case in which the app was closed while it switched to the server "study": the new server
  // is already chosen, but the page's storage still contains the data of "desk".
  expect(needsReload(study)).toBe(true);
  // `needsReload(study)` has just saved the study as the chosen server, so this call switches to
  // it.
  await switchWorkspace();
  expect(needsReload(study)).toBe(false);

  // On a new phone the page's storage is empty, so the first server needs no reload.
  localStorage.clear();
  expect(needsReload(desk)).toBe(false);
  expect(localStorage.getItem('tolva.mobile.workspace_server.v1')).toBe(desk);
});
