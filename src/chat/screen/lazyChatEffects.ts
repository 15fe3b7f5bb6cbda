import { removeSentDrafts } from '../../composer/drafts/draftActions';
import { persistDraftFiles } from '../../composer/drafts/persistDraftFiles';
import { restoreOldDrafts } from '../../composer/drafts/restoreOldDrafts';
import { keepFieldFocused } from '../../composer/keepFieldFocused';
import { trackPress } from '../../shell/kit/trackPress';
import type { ChatParts } from '../ChatParts';
import { keepFieldInView } from '../cards/keepFieldInView';
import { listenToChatEvents } from './listenToChatEvents';
import { markAnswersSeen } from './markAnswersSeen';

/**
 * Starts the background tasks of the chat that can wait until the conversation is visible.
 * Returns a function that stops them.
 */
export function startLazyChatEffects(parts: ChatParts): () => void {
  const cleanups = [
    listenToChatEvents(parts),
    restoreOldDrafts(parts),
    persistDraftFiles(parts),
    markAnswersSeen(parts),
    removeSentDrafts(parts),
    keepFieldFocused(),
    keepFieldInView(parts.feed),
    parts.feed.keepPressedInPlace(trackPress),
  ];
  return () => {
    for (const cleanup of cleanups) cleanup();
  };
}
