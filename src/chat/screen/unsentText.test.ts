// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { renderHook } from '@testing-library/react';
import { createElement, Fragment, useEffect } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setDraft } from '../../composer';
import { persistDrafts } from '../../composer/drafts/persistDrafts';
import { OutboxStore } from '../../composer/outbox/OutboxStore';
import { onDeviceWrite } from '../../engine/deviceStorage';
import { EngineError } from '../../engine/errors';
import { createStore } from '../../engine/store';
import { connectedEngine } from '../../shell/engineState/testEngine';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../shell/stores/types';
import { useChatParts } from './useChatParts';

/**
 * `vi.mock` is hoisted above the imports, but its factory only returns a function that reads
 * `readyToSend` when the hook is called. By then this constant has been initialised.
 */
const readyToSend = createStore({ hasNoModel: false, isStarterBlocked: false });
vi.mock('../readiness/useReadiness', () => ({ useReadiness: () => readyToSend }));

const text = 'Written too late';

// Drafts and outbox items outlive a single test, so both storages and the outbox database are
// emptied before each one.
beforeEach(async () => {
  localStorage.clear();
  sessionStorage.clear();
  const store = await OutboxStore.open();
  for (const { id } of await store.list()) await store.remove(id);
  store.close();
});
// The listener becomes a no-op so that writes of a later test don't start checks here. Unstubbing
// brings back `indexedDB`, which one case removes and which `beforeEach` needs to open the outbox.
afterEach(() => {
  onDeviceWrite(() => {});
  vi.unstubAllGlobals();
});

/**
 * Spreading copies the stored entries into a plain object. Only localStorage is searched, so a
 * copy in sessionStorage doesn't count.
 */
const findKeys = () =>
  Object.entries({ ...localStorage }).flatMap(([key, value]) => (value.includes(text) ? key : []));

/**
 * Without a database there is nothing to open, so the answer is false instead of an error from
 * `open`.
 */
async function isInOutbox(): Promise<boolean> {
  if (typeof indexedDB === 'undefined') return false;
  const store = await OutboxStore.open();
  const items = await store.list();
  store.close();
  return items.some((item) => item.text === text);
}

/** Checks whether the text would be restored if the page closed after any of its writes. */
function watchWrites(): () => Promise<boolean> {
  const checks: Promise<boolean>[] = [];
  onDeviceWrite(() => {
    // localStorage is read synchronously inside the write callback. The outbox is asked only when
    // no key holds the text, and its answer arrives later, which is why promises are collected.
    checks.push(findKeys().length > 0 ? Promise.resolve(true) : isInOutbox());
  });
  return async () => {
    // `every` is true for an empty list, so the test first makes sure that several writes were
    // seen.
    expect(checks.length).toBeGreaterThan(1);
    return (await Promise.all(checks)).every(Boolean);
  };
}

function useKeptChat(engine: EngineState) {
  const parts = useChatParts(engine, {} as WorkspaceStore);
  // What `persistDrafts` returns becomes the effect's cleanup, so unmounting the hook ends the
  // persistence as leaving the screen would.
  useEffect(() => persistDrafts(parts.engine, parts.composer), [parts]);
  return parts;
}

async function openChat() {
  const { engine, calls } = await connectedEngine();
  const chat = renderHook(() => useKeptChat(engine), {
    wrapper: ({ children }) => inWorkspace(createElement(Fragment, null, children), { engine }),
  });
  await vi.waitFor(() => expect(chat.result.current.outbox.get().ready).toBe(true));
  return { ...chat.result.current, calls, close: chat.unmount };
}

it.each([
  {
    why: 'the engine rejects it',
    status: 413,
    isOver: false,
    hasDatabase: true,
    place: 'tolva.draft.v1',
  },
  {
    why: 'the session ends during the request',
    status: 401,
    isOver: true,
    hasDatabase: true,
    place: null,
  },
  {
    why: 'the session ends during the request and IndexedDB is unavailable',
    status: 401,
    isOver: true,
    hasDatabase: false,
    place: 'tolva.draft.v1',
  },
])('always keeps a copy on the device of a message when $why', async (test) => {
  const { composer, sending, calls, close } = await openChat();
  calls.sendMessage.mockImplementation(async () => {
    // Unmounting here, before the error is thrown, means that the failure reaches a chat that is
    // already gone.
    if (test.isOver) close();
    throw new EngineError('no', test.status);
  });
  // Stubbed after `openChat`, so the chat starts with a working database and loses it before the
  // message is sent.
  if (!test.hasDatabase) vi.stubGlobal('indexedDB', undefined);
  setDraft(composer, 'a-main', text);
  // The draft has to be in exactly one key before the send starts, so that the watched writes
  // begin from a text that is already kept.
  window.dispatchEvent(new Event('pagehide'));
  expect(findKeys()).toHaveLength(1);

  const wasKept = watchWrites();
  await sending.submit();
  expect(calls.sendMessage).toHaveBeenCalledOnce();
  await expect(wasKept()).resolves.toBe(true);
  // At the end the text is in one place: with status 413 under a draft key and not in the outbox,
  // with 401 and a database in the outbox and under no key.
  expect(findKeys()).toEqual(test.place ? [expect.stringContaining(test.place)] : []);
  expect(await isInOutbox()).toBe(test.place === null);
  close();
});

it('keeps a draft for this tab while the device storage is full', async () => {
  const write = Storage.prototype.setItem;
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    // The long draft has 5 × 40,000 = 200,000 characters and is refused by localStorage, while
    // 'short' fits. sessionStorage has no such limit here, so it can hold the long text.
    if (this === localStorage && value.length > 150_000) throw new DOMException('full');
    write.call(this, key, value);
  });
  const long = 'word '.repeat(40_000);
  const first = await openChat();
  setDraft(first.composer, 'a-main', long);
  first.close();
  const reloaded = await openChat();
  expect(reloaded.composer.get().drafts['a-main']).toBe(long);

  // A newer draft that fits must win over the long copy kept for the tab.
  setDraft(reloaded.composer, 'a-main', 'short');
  reloaded.close();
  const last = await openChat();
  expect(last.composer.get().drafts['a-main']).toBe('short');
  setDraft(last.composer, 'a-main', long);
  last.close();
  // 'short' was stored first and then replaced by the long text. Once the draft is emptied and the
  // tab's storage is gone, neither of them may come back.
  const sent = await openChat();
  setDraft(sent.composer, 'a-main', '');
  sent.close();
  sessionStorage.clear();
  const newTab = await openChat();
  expect(newTab.composer.get().drafts['a-main']).toBeUndefined();
  newTab.close();
});
