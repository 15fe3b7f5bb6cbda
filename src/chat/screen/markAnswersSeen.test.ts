// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { InboxItem } from '../../engine/records/workspaceTypes';
import { createStore } from '../../engine/store';
import { makeMessage } from '../../shell/engineState/testEngine';
import type { Workspace } from '../../shell/screens/useWorkspace';
import { createEngineWithMessages } from '../testing/testChat';
import { markAnswersSeen } from './markAnswersSeen';

/**
 * Checks when markAnswersSeen reports a thread as seen. The mocked markThreadSeen puts the thread
 * ID into `seen`, so that list is the result the tests look at. Messages enter through `page`,
 * inbox rows through `store`, and visibility through `front` and document.visibilityState.
 * beforeEach resets this shared state and starts the effect last, once the feed, the engine and
 * the mock are in place.
 */
const seen: string[] = [];
let page: Awaited<ReturnType<typeof createEngineWithMessages>>['page'];
let engine: Awaited<ReturnType<typeof createEngineWithMessages>>['engine'];
let stop: () => void;
const store = createStore({ inbox: [] as InboxItem[] });

/** What the user can press in the middle of the chat. */
let front: Element | null;
document.elementFromPoint = () => front;
/**
 * Null uncovers the feed. Setting `front` alone does not touch the document, so an element is
 * added as a change that can be observed.
 */
const coverWith = (element: Element | null) => {
  front = element ?? document.querySelector('.chat-feed');
  document.body.append(document.createElement('i'));
};

const setVisible = (visibility: string) => {
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibility as 'visible');
  document.dispatchEvent(new Event('visibilitychange'));
};
/**
 * The ID depends on the thread alone, so a row built again for the same thread counts as the same
 * inbox item.
 */
const row = (threadId: string, read = false, kind = 'answer') =>
  ({ id: `row of ${threadId}`, kind, read, origin: { botId: 'a', threadId } }) as InboxItem;
/**
 * The time must not be before that of "old", which is 1, or onFinishedAnswer takes the message for
 * an older one that has just loaded.
 */
const answer = (id: string, values = {}) => {
  const message = makeMessage(id, Date.now(), { text: 'Done', turnTerminal: true, ...values });
  page.emit({ type: 'message', threadId: 'a-main', message, patch: false });
};

beforeEach(async () => {
  seen.length = 0;
  document.body.innerHTML = '<div class="chat-feed"></div>';
  coverWith(null);
  store.set({ inbox: [] });
  ({ engine, page } = await createEngineWithMessages([makeMessage('old', 1)]));
  mockEngineCalls(engine.api, {
    markThreadSeen: async (threadId: string) => void seen.push(threadId),
  });
  stop = markAnswersSeen({ engine, workspaceStore: store } as unknown as Workspace);
});
afterEach(() => {
  stop();
  vi.restoreAllMocks();
});

it('marks a finished answer as seen only while the chat is visible', async () => {
  answer('step', { turnTerminal: undefined });
  expect(seen).toEqual([]);
  answer('one');
  expect(seen).toEqual(['a-main']);
  answer('reminder', { turnTerminal: undefined, automation: true });
  // splice also removes the second entry, so the counts below start from 1.
  expect(seen.splice(1)).toEqual(['a-main']);

  setVisible('hidden');
  // The answer is remembered while the page is hidden and reported on the next visibility change.
  answer('two');
  expect(seen).toHaveLength(1);
  setVisible('visible');
  expect(seen).toHaveLength(2);

  coverWith(document.body);
  answer('three');
  expect(seen).toHaveLength(2);
  coverWith(null);
  await vi.waitFor(() => expect(seen).toHaveLength(3));
});

it('marks an answer from the inbox as seen when its thread is opened', () => {
  store.set({ inbox: [row('b-main'), row('a-main', false, 'message')] });
  expect(seen).toEqual([]);
  engine.selectThread('b', 'b-main');
  expect(seen).toEqual(['b-main']);
});

it('keeps a thread that the user marked as unread until it is opened again', () => {
  store.set({ inbox: [row('a-main')] });
  store.set({ inbox: [row('a-main', true)] });
  // The row has the ID that was already handled, so turning unread again causes no report. A
  // change of thread forgets that ID.
  store.set({ inbox: [row('a-main')] });
  expect(seen).toEqual(['a-main']);
  engine.selectThread('b', 'b-main');
  engine.selectThread('a', 'a-main');
  expect(seen).toEqual(['a-main', 'a-main']);
});
