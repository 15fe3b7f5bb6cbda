import type { Turn, TurnOutcome } from '../../bot/turn/turn';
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
 * Converts the end of a turn into what the agent must say. The agent puts text in brackets into
 * its own words.
 */
export function toSpokenAnswer(
  w: Workspace,
  threadId: string,
  { state, text }: TurnOutcome,
): SpokenAnswer {
  if (state === 'broken') {
    return { content: `(The bot could not finish: ${text})`, waitsForUser: false };
  }
  if (state === 'stopped') {
    return { content: '(The user has stopped the work.)', waitsForUser: false };
  }
  const spoken = toSpokenText(text);
  if (!endsWithRequest(w, threadId)) {
    return { content: spoken || '(The answer is in the chat.)', waitsForUser: false };
  }
  const content = `${spoken} (The bot needs the user to decide this in the chat.)`.trim();
  return { content, waitsForUser: true };
}

/** What the user has said, as a message in the chat. */
export interface SentRequest {
  messageId: string | undefined;
  /** The turn that answers the message. */
  turn: Turn | undefined;
}

export function sendFromCall(
  w: Workspace,
  { botId, threadId }: CallTarget,
  text: string,
  sendId: string,
): SentRequest {
  // If the bot is already working, the message becomes part of that work.
  const incoming = { botId, threadId, text, sendId, isFollowUp: false };
  const { message } = w.callbacks.receiveMessage(w, incoming);
  return { messageId: message?.id, turn: w.turns.get(threadId) };
}
