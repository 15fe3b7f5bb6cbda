import { useEffect, useState } from 'react';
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
import { createFeedControl } from '../feed/feedControl';
import { useReadiness } from '../readiness/useReadiness';
import type { ChatExits, ChatParts, ChatView } from './ChatParts';

const firstView: ChatView = {
  editingId: null,
  isReadOnly: false,
  modelSheet: null,
  isFailoverOpen: false,
  isTeachOpen: false,
  markup: null,
  exchanges: [],
};

/** Builds the stores and verbs of the chat once, for as long as it is on screen. */
export function useChatParts(
  engine: EngineState,
  wave: WorkspaceStore,
  exits: ChatExits,
): ChatParts {
  const outbox = useOutbox(engine, wave);
  const readiness = useReadiness(engine);
  const [own] = useState(() => {
    const feed = createFeedControl();
    const composerParts: ComposerParts = {
      engine,
      wave,
      outbox,
      composer: composerStateOf(engine),
      readGate: readiness.get,
      pinFeed: () => feed.pin(),
    };
    return { composerParts, feed, view: createStore(firstView), exits: createStore({ exits }) };
  });
  const attachments = useAttachments(own.composerParts);
  const sending = useSend(own.composerParts, attachments);
  useEffect(() => own.exits.set({ exits }));

  const [parts] = useState<ChatParts>(() => ({
    ...own.composerParts,
    feed: own.feed,
    view: own.view,
    readiness,
    attachments,
    sending,
    exits: { get: () => own.exits.get().exits },
  }));
  return parts;
}
