import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { findRequest } from '../../homes/threads/requests';
import { findThread } from '../../homes/threads/threads';
import { toSpokenText } from '../models/voices/spokenText';
import type { CallTarget } from './liveCalls';

export interface Spoken {
  content: string;
  /** The bot has stopped with something that the user decides in the chat. */
  waitsForUser: boolean;
}

function waitsForUser(w: Workspace, threadId: string): boolean {
  const { leafId } = findThread(w, threadId);
  return leafId !== null && findRequest(w, threadId, leafId)?.state === 'open';
}

/** An answer as the agent is to say it; what stands in brackets it tells in its own words. */
export function putInSpeech(w: Workspace, threadId: string, answer: string): Spoken {
  const spoken = toSpokenText(answer);
  if (!waitsForUser(w, threadId)) {
    return { content: spoken || '(The answer stands in the chat.)', waitsForUser: false };
  }
  const content = `${spoken} (The bot needs the user to decide this in the chat.)`.trim();
  return { content, waitsForUser: true };
}

/** Sends what was said to the chat, as the user would write it, and waits for the answer. */
export async function askBot(w: Workspace, target: CallTarget, text: string, sendId: string) {
  const { threadId } = target;
  const failed = (why: string): Spoken => ({ content: `(${why})`, waitsForUser: false });
  try {
    // Said while the bot works, it belongs to that work.
    w.upstairs.receive(w, { ...target, text, sendId, isFollowUp: false });
    const outcome = await w.turns.of(threadId)?.done;
    if (outcome?.state === 'done') return putInSpeech(w, threadId, outcome.text);
    if (outcome?.state === 'broken') return failed(`The bot could not finish: ${outcome.text}`);
    return failed('The user has stopped the work.');
  } catch (error) {
    if (!(error instanceof Refusal)) console.error(error);
    return failed('The bot could not take this. The user can write it in the chat.');
  }
}
