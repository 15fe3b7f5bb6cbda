import { generateText } from 'ai';
import { Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import { withoutTags } from '../../homes/threads/attachments';
import { changeThread, findThread } from '../../homes/threads/threads';
import { explainFailure, ModelFailure } from '../../reach/models/failures';
import { isPractice } from '../../reach/models/providers';
import { noteUsage } from '../../reach/models/usage';
import type { MessageRecord } from '../../wire';
import { openChosen } from './chosenModel';
import { readBranch, shorten } from './history';
import { phrase } from './language';
import { selectionOf } from './selection';
import { countTokens } from './tokens';

const wordsOf = ({ role, text, tool, card }: MessageRecord): string => {
  const speaker = role === 'user' ? 'User' : 'You';
  const result = tool?.output ? `(${tool.name}: ${shorten(tool.output, 2000)})` : '';
  const said = [withoutTags(text), card?.title, result].filter(Boolean).join(' ');
  return said && `${speaker}: ${said}\n\n`;
};

const task =
  'Sum up the conversation below for yourself, so that you can go on without it. Keep names, numbers, decisions, wishes and open questions. Write only the summary, in the language of the conversation.';

interface Window {
  /** How many tokens the conversation may take. */
  room: number;
  /** Asks the model itself. */
  ask: (prompt: string) => Promise<string>;
}

/** How many of the oldest messages have to go so that the newest fit into half of the room. */
export function countOld(sizes: number[], room: number): number {
  let [newest, rest] = [sizes.length - 1, room / 2];
  while (newest > 0 && rest >= (sizes[newest] ?? 0)) {
    rest -= sizes[newest] ?? 0;
    newest -= 1;
  }
  return Math.min(newest + 1, sizes.length - 1);
}

/** Sums up the oldest messages in pieces that the model can read, and lets the bot forget them. */
async function sumUp(
  w: Workspace,
  threadId: string,
  { old, room, ask }: Window & { old: MessageRecord[] },
): Promise<void> {
  const texts = old.map((message) => shorten(wordsOf(message), room));
  let summary = findThread(w, threadId).settings.contextSummary ?? '';
  for (let next = 0; next < texts.length; ) {
    let piece = '';
    do {
      piece += texts[next] ?? '';
      next += 1;
    } while (next < texts.length && countTokens(piece + texts[next]) < room * 0.8);
    summary = await ask(`${task}\n\n${summary && `Earlier: ${summary}\n\n`}${piece}`);
  }
  changeThread(w, threadId, { contextFrom: old.at(-1)?.id, contextSummary: summary });
}

/** Puts a summary in the place of the oldest messages when a conversation outgrows its model. */
export async function keepWithin(
  w: Workspace,
  threadId: string,
  { room, ask }: Window,
): Promise<boolean> {
  const branch = readBranch(w, threadId);
  const sizes = branch.map((message) => countTokens(wordsOf(message)));
  if (sizes.reduce((sum, size) => sum + size, 0) <= room) return false;
  const lastQuestion = branch.findLastIndex(({ role }) => role === 'user');
  const count = Math.min(countOld(sizes, room), lastQuestion);
  if (count <= 0) return false;
  await sumUp(w, threadId, { old: branch.slice(0, count), room, ask });
  return true;
}

/** Sums up the whole conversation because the user wants it. */
export async function compactThread(w: Workspace, threadId: string): Promise<void> {
  const { botId, leafId } = findThread(w, threadId);
  const choice = selectionOf({ w, botId, threadId });
  if (isPractice(w, choice)) {
    changeThread(w, threadId, { contextFrom: leafId ?? undefined });
    return;
  }
  const old = readBranch(w, threadId);
  if (old.length === 0) return;
  try {
    const { model, contextWindow } = await openChosen(w, choice);
    const ask = async (prompt: string) => {
      const { text, usage } = await generateText({ model, prompt, maxRetries: 0 });
      noteUsage({ id: newId(), w, botId, threadId }, choice, usage);
      if (!text.trim()) throw new ModelFailure('The model stopped in the middle of its answer.');
      return text;
    };
    await sumUp(w, threadId, { old, room: contextWindow * 0.7, ask });
  } catch (error) {
    const { message, values } = explainFailure(error);
    throw new Refusal(409, 'model_failed', phrase(w, message, values));
  }
}
