/*
 * Mounts the second chat's feed on a fake engine and checks what the reader sees: how many
 * messages appear, how a sign-in error is shown, and where files and page data go. The `show`
 * helper puts the given messages into the engine state and renders the feed inside a workspace,
 * and the tests then query the page. The hooks around each test install a replacement for
 * `ResizeObserver` and remove it with the rendered page.
 */
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Message } from '../../engine/records/types';
import { makeBot, makeMessage } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { PaneFeed } from './PaneFeed';

beforeEach(() => {
  // Does nothing, so components that create an observer can mount where the DOM has none, and no
  // resize is ever reported.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

function show(messages: Message[], isSameChat = false) {
  const target = { botId: 'a', threadId: 't' };
  const values = { selectedBot: makeBot('a'), selectedMessages: messages, selectedStream: [] };
  const view = fakeEngine({ ...values, selection: target, threadsSeq70: {} }).state;
  // The cast is needed because only `view` and `target` are filled in; a component that reads
  // another field of `parts` gets undefined here.
  const parts = { view, target } as unknown as Parameters<typeof PaneFeed>[0]['parts'];
  const feed = <PaneFeed parts={parts} isSameChat={isSameChat} follower={{ current: null }} />;
  render(inWorkspace(feed, { engine: view }));
}

it('shows all loaded messages, but not thousands that the main chat shows as well', () => {
  const messages = Array.from({ length: 100 }, (_, at) => makeMessage(`m${at}`, at + 1));
  show(messages);
  expect(screen.getAllByRole('article')).toHaveLength(100);
  // Without this, the first feed would stay in the page and the second count would include its 100
  // articles.
  cleanup();
  show(messages, true);
  expect(screen.getAllByRole('article')).toHaveLength(60);
});

it('shows an answer that speaks of a sign-in error, but not the error itself', async () => {
  const text = 'Error: you are not logged in. Sign in again.';
  // Both messages have the same text, and only the first ends its turn. The answer keeps its text,
  // while the error is replaced by the note, so each is found once.
  show([makeMessage('answer', 1, { text, turnTerminal: true }), makeMessage('error', 2, { text })]);
  expect(await screen.findAllByText(text)).toHaveLength(1);
  expect(screen.getAllByText('No model was connected')).toHaveLength(1);
});

it('lists files only below the text, and shows the data of pages as a list', async () => {
  const attachments = [
    { kind: 'file', name: 'notes.txt', path: 'files/notes.txt' },
  ] as Message['attachments'];
  const text = '⟦📎 notes.txt⟧ Look\n[Canvas context «Trip»]\n```json\n{"total":5}\n```';
  show([makeMessage('m', 1, { role: 'user', text, ...(attachments && { attachments }) })]);
  const data = await screen.findByText('total: 5');
  expect(data.closest('.message-text')?.textContent).not.toContain('notes.txt');
});
