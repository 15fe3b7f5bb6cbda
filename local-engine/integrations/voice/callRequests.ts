import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { requireThread } from '../../workspaces/threads/threads';
import { findRequest, isWaitingForUser } from '../../workspaces/threads/userRequests';
import { toSpokenText } from '../models/textToSpeech/spokenText';
import type { CallTarget } from './liveCalls';

export interface SpokenAnswer {
  content: string;
  /** The bot has stopped, because the user must decide something in the chat. */
  waitsForUser: boolean;
}

function endsWithRequest(w: Workspace, threadId: string): boolean {
  const { leafId } = requireThread(w, threadId);
  const request = leafId === null ? undefined : findRequest(w, threadId, leafId);
  return request !== undefined && isWaitingForUser(request);
}

/**
 * Converts an answer into what the agent must say. The agent puts text in brackets into its own
 * words.
 */
export function toSpokenAnswer(w: Workspace, threadId: string, answer: string): SpokenAnswer {
  const spoken = toSpokenText(answer);
  if (!endsWithRequest(w, threadId)) {
    return { content: spoken || '(The answer is in the chat.)', waitsForUser: false };
  }
  const content = `${spoken} (The bot needs the user to decide this in the chat.)`.trim();
  return { content, waitsForUser: true };
}

/** Sends what the user said as a chat message and waits for the answer. */
export async function askBotFromCall(
  w: Workspace,
  target: CallTarget,
  text: string,
  sendId: string,
) {
  const { threadId } = target;
  const createFailure = (why: string): SpokenAnswer => ({
    content: `(${why})`,
    waitsForUser: false,
  });
  try {
    // If the bot is already working, the message becomes part of that work.
    w.callbacks.receiveMessage(w, { ...target, text, sendId, isFollowUp: false });
    const outcome = await w.turns.get(threadId)?.done;
    if (outcome?.state === 'done') return toSpokenAnswer(w, threadId, outcome.text);
    if (outcome?.state === 'broken')
      return createFailure(`The bot could not finish: ${outcome.text}`);
    return createFailure('The user has stopped the work.');
  } catch (error) {
    if (!(error instanceof ApiError)) console.error(error);
    return createFailure('The bot could not take this. The user can write it in the chat.');
  }
}
