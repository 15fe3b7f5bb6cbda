import { render } from '@testing-library/react';
import type { ReactElement } from 'react';
import { createComposerState } from '../../composer';
import { createStore } from '../../engine/store';
import { connectedEngine, type TestEngine } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import type { WorkspaceStore } from '../../shell/stores/types';
import { ChatContext, type ChatParts, type ChatView } from '../ChatParts';
import { createFeedControl } from '../feed/feedControl';
import type { Readiness } from '../readiness/types';

const never = () => Promise.reject(new Error('not in this test'));

/** The parts of a chat around a test engine; a test replaces those that it looks at. */
export function chatPartsFor(
  { engine }: Pick<TestEngine, 'engine'>,
  replaced: Partial<ChatParts> = {},
): ChatParts {
  const outbox = { items: [], offline: false, queuedCount: 0, pendingCount: 0 };
  const readiness = {
    ...createStore({ check: 'ready', hasNoModel: false, switchTarget: null, quota: null }),
  };
  return {
    engine,
    workspaceStore: {
      get: () => ({ inboxCount: 0 }),
      subscribe: () => () => {},
    } as unknown as WorkspaceStore,
    outbox: { ...createStore(outbox), retry: never } as unknown as ChatParts['outbox'],
    composer: createComposerState(),
    readGate: () => ({ hasNoModel: false, isStarterBlocked: false }),
    pinFeed: () => {},
    keepDraft: () => {},
    feed: createFeedControl(),
    readiness: readiness as unknown as Readiness,
    view: createStore<ChatView>({
      editingId: null,
      isReadOnly: false,
      modelSheet: null,
      isFailoverOpen: false,
      isTeachOpen: false,
      isProviderPutOff: false,
      markup: null,
      exchanges: [],
    }),
    attachments: { attach: async () => false, remove: () => {}, pasteFromClipboard: never },
    sending: { submit: never, quickSend: async () => true, editQueued: never },
    ...replaced,
  };
}

export const inChat = (element: ReactElement, parts: ChatParts) =>
  inWorkspace(<ChatContext value={parts}>{element}</ChatContext>, {
    engine: parts.engine,
    workspaceStore: parts.workspaceStore,
  });

export const renderInChat = (element: ReactElement, parts: ChatParts) =>
  render(inChat(element, parts));

/** A connected engine whose selected thread holds these messages. */
export async function engineWith(
  messages: Awaited<ReturnType<TestEngine['calls']['getThread']>>['messages'],
): Promise<TestEngine> {
  return connectedEngine(({ calls }) => {
    calls.getThread.mockResolvedValue({ messages, hasMore: false, activeLeafId: null });
  });
}
