// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { emitPageEvent } from '../../../engine/pageEvents';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { createStore } from '../../../engine/store';
import { makeBot, makeMessage, makeThread } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import type { WorkspaceParts } from '../../../shell/screens/useWorkspace';
import { BotDoneNotifications } from './BotDoneNotifications';
import { setBotNotify } from './botNotify';

/**
 * `origin` names the thread of the run, while `reminder` names the chat that the message belongs
 * to. The asterisks let a test check that the notice shows plain text.
 */
const makeReminder = (id: string, threadId = 'a-main') =>
  ({
    id,
    kind: 'answer',
    read: false,
    origin: { botId: 'a', threadId: 'run' },
    reminder: { threadId, messageId: `m-${id}`, text: `Text of **${id}**` },
  }) as InboxItem;

beforeEach(() => {
  // jsdom has no `ResizeObserver`, so the components get one that does nothing.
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

it('notifies of a reminder once, and of what its run is asked afterwards', async () => {
  // Collects the tag of each system notification in order, which tells reminders from finished
  // runs.
  const tags: (string | undefined)[] = [];
  class Notice {
    static permission = 'granted';
    close = () => {};
    constructor(_: string, { tag }: NotificationOptions) {
      tags.push(tag);
    }
  }
  vi.stubGlobal('Notification', Notice);
  // System notifications are created only while the page is hidden.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  setBotNotify('a', true);
  const bots = (busy: boolean) => [makeBot('a', { tasks: [makeThread('run', { busy })] })];
  // The bot starts out busy, so the first render records `run` as the thread whose end can be
  // noticed later.
  const engine = createStore({ bots: bots(true), selection: null });
  const inbox = createStore({ inbox: [] as InboxItem[], inboxError: null });
  const stores = { engine, workspaceStore: inbox } as unknown as Partial<WorkspaceParts>;
  render(inWorkspace(<BotDoneNotifications />, stores));
  const setBusy = (busy: boolean) => act(async () => engine.set({ bots: bots(busy) }));

  const message = makeMessage('m', 1, { runThreadId: 'run' });
  // This has to arrive before the run ends, because it registers `run` as a thread whose end needs
  // no notification of its own.
  await act(async () => emitPageEvent('tolva:reminder', { threadId: 'a-main', message }));
  await act(async () => inbox.set({ inbox: [makeReminder('r1')] }));
  // The end of the run uses up that registration, so only the reminder's tag is present.
  await setBusy(false);
  expect(tags).toEqual(['tolva-reminder-r1']);
  await setBusy(true);
  await setBusy(false);
  // The second end of the same thread finds no registration left and is notified under the bot's
  // tag.
  expect(tags).toEqual(['tolva-reminder-r1', 'tolva-r18-a']);
});

it('shows the oldest unread reminder, and marks the question of a visible one as read', async () => {
  document.body.innerHTML = '<div class="chat-feed"></div>';
  // jsdom has no layout, so the test says which element is on top. The chat must count as visible
  // for `r3` to be taken as seen.
  document.elementFromPoint = () => document.querySelector('.chat-feed');
  const selection = { botId: 'a', threadId: 'open' };
  const engine = createStore({ bots: [makeBot('a')], selection });
  const markInbox = vi.fn(async () => {});
  // A kind other than 'answer' makes this a question, and its thread is the selected one. It is
  // thus marked as read at once and never joins the line.
  const question = { ...makeReminder('r3', 'open'), kind: 'message' };
  // The inbox has the newest row first, and the line reverses it, so `r0` is shown first.
  const reminders = ['r2', 'r1', 'r0'].map((id) => makeReminder(id));
  const inbox = createStore({ inbox: [question, ...reminders] });
  const workspaceStore = { ...inbox, markInbox };
  const stores = { engine, workspaceStore } as unknown as Partial<WorkspaceParts>;
  render(inWorkspace(<BotDoneNotifications />, stores));
  const readNotice = () => document.querySelector('[data-app-toast] span')?.textContent;
  expect(readNotice()).toBe('a: Text of r0');
  expect(markInbox.mock.calls).toEqual([['r3', 'read']]);
  // A closed notice does not wait for the engine, which may be unreachable.
  markInbox.mockRejectedValueOnce(new Error('offline'));
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss notification' }));
  expect(markInbox.mock.calls[1]).toEqual(['r0', 'read']);
  // The new array makes the watcher look again. `r0` is still unread in it, but stays away because
  // the page remembers it as seen.
  await act(async () => inbox.set(({ inbox }) => ({ inbox: [...inbox] })));
  expect(readNotice()).toBe('a: Text of r1');
  // The inbox is `r3`, `r2`, `r1`, `r0` here, so the second row is `r2`. Dropping `r1` acts like
  // reading it elsewhere.
  await act(async () => inbox.set(({ inbox: [, second] }) => ({ inbox: second ? [second] : [] })));
  expect(readNotice()).toBe('a: Text of r2');
  await act(async () => inbox.set({ inbox: [] }));
  expect(readNotice()).toBeUndefined();
});
