// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import type { Message } from '../../engine/records/types';
import { connectedEngine, makeMessage, type TestEngine } from '../../shell/engineState/testEngine';
import { useDraft } from '../../shell/kit/useDraft';
import { confirmArrived, paneSends, paneTexts, sendPaneDraft } from './paneDrafts';

const target = { botId: 'b', threadId: 'b-2' };
/** Reads the drafts again, as after a reload. */
const forgetDrafts = () => window.dispatchEvent(new StorageEvent('storage'));

let test: TestEngine;
beforeEach(async () => {
  localStorage.clear();
  sessionStorage.clear();
  // Must follow both clears, so that the drafts are read again from empty storage and not carried
  // over from the test before.
  forgetDrafts();
  // The send states are global to the module. A 'running' left by another test would make
  // sendPaneDraft return without sending.
  paneSends.set({ 'b-2': undefined });
  test = await connectedEngine();
});

it('clears the sent text in its own thread and keeps text typed during the send', async () => {
  const { engine, calls } = test;
  // Replaced by the promise's resolve function as soon as the promise is created, so the test
  // decides when the response arrives.
  let answer = (_message: { message: Message }) => {};
  calls.sendMessage.mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  paneTexts.set('b-2', 'hello');
  paneTexts.set('b-main', 'for later');
  const sent = sendPaneDraft(engine, target);
  // The first call has set the state to 'running' before it waits for the response, so this one
  // returns early and sendMessage is called once.
  void sendPaneDraft(engine, target);
  paneTexts.set('b-2', 'hello and more');
  answer({ message: makeMessage('m1', 1, { role: 'user', text: 'hello' }) });
  await sent;
  expect(calls.sendMessage).toHaveBeenCalledOnce();
  // Taking the sent 'hello' from 'hello and more' leaves ' and more', and the space at its start
  // is dropped too. The draft of b-main is not touched.
  expect([paneTexts.get('b-2'), paneTexts.get('b-main')]).toEqual(['and more', 'for later']);
  expect(localStorage.getItem('tolva.split70.draft.b-2')).toBe('and more');
  expect(engine.get().threadsSeq70['b-2']?.map(({ id }) => id)).toEqual(['m1']);
});

it('keeps separate drafts in two tabs', async () => {
  // A tab is imitated by the content of its session storage, while the local storage stays shared
  // by all of them.
  const openTab = (tab: Record<string, string> = {}) => {
    sessionStorage.clear();
    for (const [key, value] of Object.entries(tab)) sessionStorage.setItem(key, value);
    forgetDrafts();
    return renderHook(() => useDraft(paneTexts, 'b-2'));
  };
  const first = openTab();
  act(() => paneTexts.set('b-2', 'first'));
  first.unmount();
  // A copy, taken before the next openTab clears the session storage. It later brings the first
  // tab back as after a reload.
  const firstTab = { ...sessionStorage };
  const second = openTab();
  // The new tab has no draft of its own yet, so it starts with the text that was last written on
  // the device.
  expect(second.result.current).toBe('first');
  act(() => paneTexts.set('b-2', 'second'));
  second.unmount();

  const reloaded = openTab(firstTab);
  expect(reloaded.result.current).toBe('first');
  // A response without a message merges nothing, but the draft still counts as sent.
  test.calls.sendMessage.mockResolvedValue({});
  await act(() => sendPaneDraft(test.engine, target));
  expect(reloaded.result.current).toBe('');
  reloaded.unmount();
  // Sending 'first' has emptied the draft of that tab alone. The newer text of the other tab is
  // still there for a new one.
  expect(openTab().result.current).toBe('second');
});

it('removes a text that has arrived although its response was lost', async () => {
  const { engine, calls } = test;
  calls.sendMessage.mockRejectedValue(new EngineError('down', 503));
  paneTexts.set('b-2', 'hello');
  await sendPaneDraft(engine, target);
  const sendId = calls.sendMessage.mock.calls[0]?.[3];
  // The text is the same but the send id is not, so the draft must stay. The id decides what has
  // arrived, not the text.
  confirmArrived('b-2', [makeMessage('m1', 1, { role: 'user', text: 'hello', sendId: 'other' })]);
  expect(paneTexts.get('b-2')).toBe('hello');
  confirmArrived('b-2', [makeMessage('m2', 2, { role: 'user', text: 'hello', sendId })]);
  expect([paneTexts.get('b-2'), paneSends.get()['b-2']]).toEqual(['', undefined]);
});

it('keeps a draft over a reload while the device storage is full', () => {
  const write = Storage.prototype.setItem;
  // Both storages share this prototype method, so the mock needs its own `this` to fail for the
  // local storage and still write to the session storage.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    if (this === localStorage) throw new DOMException('full');
    write.call(this, key, value);
  });
  paneTexts.set('b-2', 'hello');
  forgetDrafts();
  expect(paneTexts.get('b-2')).toBe('hello');
});

it('resends a failed text under the same id, and a changed text under a new one', async () => {
  const { engine, calls } = test;
  calls.sendMessage.mockRejectedValue(new EngineError('down', 503));
  paneTexts.set('b-2', 'hello');
  await sendPaneDraft(engine, target);
  expect(paneSends.get()['b-2']).toBe('failed');
  expect(paneTexts.get('b-2')).toBe('hello');
  await sendPaneDraft(engine, target);
  paneTexts.set('b-2', 'hello!');
  await sendPaneDraft(engine, target);
  const [first, again, changed] = calls.sendMessage.mock.calls.map((call) => call[3]);
  // The failed text may have arrived, so it keeps its id. The text 'hello!' is a different message
  // and needs a new one.
  expect(again).toBe(first);
  expect(changed).not.toBe(first);
});
