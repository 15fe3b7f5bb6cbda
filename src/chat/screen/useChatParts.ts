import { useState } from 'react';
import {
  type ComposerParts,
  composerStateOf,
  useAttachments,
  useOutbox,
  useSend,
} from '../../composer';
import { createStore } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import type { WorkspaceStore } from '../../shell/stores/types';
import type { ChatParts, ChatView } from '../ChatParts';
import { createFeedControl } from '../feed/feedControl';
import { useReadiness } from '../readiness/useReadiness';
import { writeDraft } from './drafts';
import { placeOfDraft } from './keepDrafts';

const firstView: ChatView = {
  editingId: null,
  isReadOnly: false,
  modelSheet: null,
  isFailoverOpen: false,
  isTeachOpen: false,
  isProviderPutOff: false,
  markup: null,
  exchanges: [],
};

/** Builds the stores and verbs of the chat once, for as long as it is on screen. */
export function useChatParts(engine: EngineState, workspaceStore: WorkspaceStore): ChatParts {
  const outbox = useOutbox(engine);
  const readiness = useReadiness(engine);
  const [own] = useState(() => {
    const feed = createFeedControl();
    const composer = composerStateOf(engine);
    const composerParts: ComposerParts = {
      engine,
      workspaceStore,
      outbox,
      composer,
      readGate: readiness.get,
      pinFeed: () => feed.pin(),
      keepDraft: (threadId, text = composer.get().drafts[threadId] ?? '') => {
        const place = placeOfDraft(engine, threadId);
        if (place) writeDraft(place, text);
      },
    };
    return { composerParts, feed, view: createStore(firstView) };
  });
  const attachments = useAttachments(own.composerParts);
  const sending = useSend(own.composerParts, attachments);

  const [parts] = useState<ChatParts>(() => ({
    ...own.composerParts,
    feed: own.feed,
    view: own.view,
    readiness,
    attachments,
    sending,
  }));
  return parts;
}
