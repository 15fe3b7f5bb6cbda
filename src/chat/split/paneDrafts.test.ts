// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import type { Message } from '../../engine/records/types';
import { connectedEngine, makeMessage, type TestEngine } from '../../shell/engineState/testEngine';
import {
  dropSentSplitDraft,
  paneDrafts,
  readSplitDraft,
  sendSplitDraft,
  useSplitDraft,
  writeSplitDraft,
} from './paneDrafts';

const target = { botId: 'b', threadId: 'b-2' };
let test: TestEngine;
beforeEach(async () => {
  localStorage.clear();
  sessionStorage.clear();
  paneDrafts.set({ drafts: {}, pendingSends: {} });
  test = await connectedEngine();
});

it('clears the sent text in its own thread and keeps text typed during the send', async () => {
  const { engine, calls } = test;
  let answer = (_message: { message: Message }) => {};
  calls.sendMessage.mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  writeSplitDraft('b-2', 'hello');
  writeSplitDraft('b-main', 'for later');
  const sent = sendSplitDraft(engine, target);
  void sendSplitDraft(engine, target);
  writeSplitDraft('b-2', 'hello and more');
  answer({ message: makeMessage('m1', 1, { role: 'user', text: 'hello' }) });
  await sent;
  expect(calls.sendMessage).toHaveBeenCalledOnce();
  expect([readSplitDraft('b-2'), readSplitDraft('b-main')]).toEqual(['and more', 'for later']);
  expect(localStorage.getItem('tolva.split70.draft.b-2')).toBe('and more');
  expect(engine.get().threadsSeq70['b-2']?.map(({ id }) => id)).toEqual(['m1']);
});

it('keeps separate drafts in two tabs', async () => {
  const openTab = (tab: Record<string, string> = {}) => {
    sessionStorage.clear();
    for (const [key, value] of Object.entries(tab)) sessionStorage.setItem(key, value);
    paneDrafts.set({ drafts: {}, pendingSends: {} });
    return renderHook(() => useSplitDraft('b-2'));
  };
  const first = openTab();
  act(() => writeSplitDraft('b-2', 'first'));
  first.unmount();
  const firstTab = { ...sessionStorage };
  const second = openTab();
  expect(second.result.current).toBe('first');
  act(() => writeSplitDraft('b-2', 'second'));
  second.unmount();

  const reloaded = openTab(firstTab);
  expect(reloaded.result.current).toBe('first');
  test.calls.sendMessage.mockResolvedValue({});
  await act(() => sendSplitDraft(test.engine, target));
  expect(reloaded.result.current).toBe('');
  reloaded.unmount();
  expect(openTab().result.current).toBe('second');
});

it.each([
  ['taken over from another tab', () => {}, ''],
  ['typed in this tab', () => writeSplitDraft('b-2', 'hello'), 'hello'],
])('drops a sent draft only if it was not typed here: %s', (_, type, left) => {
  localStorage.setItem('tolva.split70.draft.b-2', 'hello');
  expect(readSplitDraft('b-2')).toBe('hello');
  type();
  dropSentSplitDraft('b-2', [makeMessage('m1', Date.now(), { role: 'bot', text: 'hello' })]);
  expect(readSplitDraft('b-2')).toBe('hello');
  dropSentSplitDraft('b-2', [makeMessage('m2', Date.now(), { role: 'user', text: 'hello' })]);
  expect(readSplitDraft('b-2')).toBe(left);
});

it('keeps a draft over a reload while the device storage is full', () => {
  const write = Storage.prototype.setItem;
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    if (this === localStorage) throw new DOMException('full');
    write.call(this, key, value);
  });
  writeSplitDraft('b-2', 'hello');
  paneDrafts.set({ drafts: {} });
  expect(readSplitDraft('b-2')).toBe('hello');
});

it('resends a failed text under the same id, and a changed text under a new one', async () => {
  const { engine, calls } = test;
  calls.sendMessage.mockRejectedValue(new EngineError('down', 503));
  writeSplitDraft('b-2', 'hello');
  await sendSplitDraft(engine, target);
  expect(paneDrafts.get().pendingSends['b-2']?.state).toBe('failed');
  expect(readSplitDraft('b-2')).toBe('hello');
  await sendSplitDraft(engine, target);
  writeSplitDraft('b-2', 'hello!');
  await sendSplitDraft(engine, target);
  const [first, again, changed] = calls.sendMessage.mock.calls.map((call) => call[3]);
  expect(again).toBe(first);
  expect(changed).not.toBe(first);
});
