// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { EngineState } from '../../../shell/engineState/types';
import { openMessage } from './openBookmark';

beforeEach(() => {
  // Opening a thread waits 200 ms and then polls, so fake timers spare the test the real delay.
  vi.useFakeTimers();
  // jsdom does not implement `scrollIntoView`, so a jump that scrolls needs this stub.
  HTMLElement.prototype.scrollIntoView = vi.fn();
});
afterEach(() => void vi.useRealTimers());

/**
 * The attribute must equal the thread id, or the thread counts as not displayed.
 */
const feed = (messages = '') => `<div class="chat-feed" data-thread574="a-main">${messages}</div>`;

/** Opens the message "m1" of the selected thread while the page shows `html`. */
async function open(html: string, onSelect = () => {}) {
  document.body.innerHTML = html;
  const selection = { botId: 'a', threadId: 'a-main' };
  // Without `selectedLoading` the thread counts as loaded at the first check. Bot "a" must be
  // listed, or opening would end with the notice that the bot is gone.
  const state = {
    ...{ selection, selectedMessages: [], selectedMessagesAllSeq65: [], allBots: [{ id: 'a' }] },
  };
  const [setNotice, selectThread] = [vi.fn(), vi.fn(onSelect)];
  const engine = { get: () => state, setNotice, selectThread } as unknown as EngineState;
  const opening = openMessage(engine, { ...selection, id: 'm1' });
  // The promise is awaited only after the timers have run, as it cannot settle before them.
  await vi.runAllTimersAsync();
  await opening;
  return { setNotice, selectThread };
}

it('says so if the conversation no longer contains the message', async () => {
  const { setNotice, selectThread } = await open(feed());
  expect(setNotice).toHaveBeenCalledOnce();
  expect(selectThread).not.toHaveBeenCalled();
});

// The thread is selected but has no feed on the page, so it must be selected again. The callback
// then puts the feed with the message in place for the jump.
it('brings the chat back if a room covers it', async () => {
  const showChat = () => {
    document.body.innerHTML = feed('<p id="message-m1"></p>');
  };
  const { setNotice, selectThread } = await open('<div class="r20a-room"></div>', showChat);
  expect(selectThread).toHaveBeenCalledExactlyOnceWith('a', 'a-main');
  expect(setNotice).not.toHaveBeenCalled();
});
