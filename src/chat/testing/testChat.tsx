/*
 * Builds the surroundings that chat components need in tests. An engine, for example from
 * createEngineWithMessages, goes into makeChatParts, which adds stores and stubs, and renderInChat
 * mounts an element with these parts as its context. The workspace around it gets its engine and
 * store from the same parts, so that both contexts agree.
 */
import { render } from '@testing-library/react';
import type { ReactElement } from 'react';
import { createComposerState } from '../../composer';
import { createStore } from '../../engine/store';
import { connectedEngine, type TestEngine } from '../../shell/engineState/testEngine';
import type { ToolStep } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../shell/stores/types';
import { ChatContext, type ChatParts, type ChatView } from '../ChatParts';
import { createFeedControl } from '../feed/feedControl';
import type { Readiness } from '../readiness/types';

/**
 * Actions that a test has not replaced reject, so an unplanned call does not pass for a success.
 */
const failUnexpectedCall = () => Promise.reject(new Error('not in this test'));

/** Chat parts for a test engine. A test can replace single parts. */
export function makeChatParts(
  { engine }: Pick<TestEngine, 'engine'>,
  overrides: Partial<ChatParts> = {},
): ChatParts {
  // The outbox starts empty and online, and the readiness below reports a usable model, so by
  // default neither holds back a chat.
  const outbox = { items: [], offline: false, queuedCount: 0, pendingCount: 0 };
  const readiness = {
    ...createStore({ check: 'ready', hasNoModel: false, switchTarget: null, quota: null }),
  };
  // Overrides are spread last and replace whole parts. A test that passes its own `sending`, for
  // instance, must supply every method of it that the component calls.
  return {
    engine,
    workspaceStore: {
      get: () => ({ inboxCount: 0 }),
      // This store does not notify anyone. A test in which the inbox count changes needs a real
      // store as an override.
      subscribe: () => () => {},
    } as unknown as WorkspaceStore,
    outbox: { ...createStore(outbox), retry: failUnexpectedCall } as unknown as ChatParts['outbox'],
    composer: createComposerState(),
    // Returns a plain value rather than a store, so a test of a blocked starter has to replace the
    // function.
    readGate: () => ({ hasNoModel: false, isStarterBlocked: false }),
    scrollFeedToEnd: () => {},
    feed: createFeedControl(),
    readiness: readiness as unknown as Readiness,
    view: createStore<ChatView>({
      editingId: null,
      isReadOnly: false,
      modelSheet: null,
      isFailoverOpen: false,
      isTeachOpen: false,
      isProviderOfferPostponed: false,
      markup: null,
      exchanges: [],
    }),
    attachments: {
      // Attaching resolves to false and quickSend to true instead of rejecting, so a component can
      // call either one without an override.
      attach: async () => false,
      remove: () => {},
      pasteFromClipboard: failUnexpectedCall,
    },
    sending: {
      submit: failUnexpectedCall,
      quickSend: async () => true,
      editQueued: failUnexpectedCall,
    },
    ...overrides,
  };
}

export const inChat = (element: ReactElement, parts: ChatParts) =>
  inWorkspace(<ChatContext value={parts}>{element}</ChatContext>, {
    engine: parts.engine,
    workspaceStore: parts.workspaceStore,
  });

/**
 * To render again with the result's `rerender`, wrap the new element with inChat first, because
 * `rerender` replaces the whole tree, including the contexts.
 */
export const renderInChat = (element: ReactElement, parts: ChatParts) =>
  render(inChat(element, parts));

/** A connected test engine whose selected thread contains these messages. */
export async function createEngineWithMessages(
  messages: Awaited<ReturnType<TestEngine['calls']['getThread']>>['messages'],
): Promise<TestEngine> {
  return connectedEngine(({ calls }) => {
    // Each getThread call gets the same messages, whichever thread it asks for, and no further
    // pages are announced.
    calls.getThread.mockResolvedValue({ messages, hasMore: false, activeLeafId: null });
  });
}

/** Finished tool steps with these titles. */
export const makeSteps = (...titles: string[]): ToolStep[] =>
  titles.map((title, at) => ({ id: `${at}`, title, status: 'success', startedAt: 0, endedAt: 1 }));
