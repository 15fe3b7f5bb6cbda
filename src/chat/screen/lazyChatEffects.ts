import { keepFieldFocused } from '../../composer/keepFieldFocused';
import { trackPress } from '../../shell/kit/trackPress';
import type { ChatParts } from '../ChatParts';
import { dropSentDraft } from './dropSentDraft';
import { listenToChatEvents } from './listenToChatEvents';
import { markAnswersSeen } from './markAnswersSeen';
import { persistDraftFiles } from './persistDraftFiles';

/**
 * Starts the background tasks of the chat that can wait until the conversation is visible.
 * Returns a function that stops them.
 */
export function startLazyChatEffects(parts: ChatParts): () => void {
  const cleanups = [
    listenToChatEvents(parts),
    persistDraftFiles(parts),
    dropSentDraft(parts),
    markAnswersSeen(parts),
    keepFieldFocused(),
    parts.feed.keepPressedInPlace(trackPress),
  ];
  return () => {
    for (const cleanup of cleanups) cleanup();
  };
}
