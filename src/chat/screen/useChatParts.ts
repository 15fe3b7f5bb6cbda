/*
 * Builds the set of stores and actions that the parts of the chat screen share. The feed control,
 * view store and composer parts are created first, because the attachment and send hooks take the
 * composer parts as their argument. The finished set is then frozen in state, so its identity
 * stays the same for as long as the screen is mounted.
 */
import { useState } from 'react';
import {
  type ComposerParts,
  getComposerState,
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

const initialView: ChatView = {
  editingId: null,
  isReadOnly: false,
  modelSheet: null,
  isFailoverOpen: false,
  isTeachOpen: false,
  isProviderOfferPostponed: false,
  markup: null,
  exchanges: [],
};

/** Creates the stores and actions of the chat once, when the chat screen mounts. */
export function useChatParts(engine: EngineState, workspaceStore: WorkspaceStore): ChatParts {
  const outbox = useOutbox(engine);
  const readiness = useReadiness(engine);
  const [stableParts] = useState(() => {
    const feed = createFeedControl();
    const composer = getComposerState(engine);
    const composerParts: ComposerParts = {
      engine,
      workspaceStore,
      outbox,
      composer,
      readGate: readiness.get,
      scrollFeedToEnd: () => feed.pin(),
    };
    return { composerParts, feed, view: createStore(initialView) };
  });
  const attachments = useAttachments(stableParts.composerParts);
  const sending = useSend(stableParts.composerParts);

  // The initialiser runs on the first render only, so values that the hooks return on later
  // renders are not picked up. Changes reach the screen through the stores inside, and effects may
  // depend on `parts` without running again.
  const [parts] = useState<ChatParts>(() => ({
    ...stableParts.composerParts,
    feed: stableParts.feed,
    view: stableParts.view,
    readiness,
    attachments,
    sending,
  }));
  return parts;
}
