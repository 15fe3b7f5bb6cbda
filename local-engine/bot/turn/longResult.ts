import { addFile, attachmentOf } from '../../homes/files/files';
import { filesOfThread } from '../../homes/threads/attachments';
import { shorten } from './shorten';
import type { StepResult } from './steps';
import type { Turn } from './turn';

/** How many characters of a result stand in the conversation. */
export const MAX_RESULT = 30_000;

const MB = 1024 * 1024;

/** A name that no other file of the conversation has: the bot reads on by it. */
function nameFor({ w, threadId }: Turn, end: string): string {
  const taken = new Set(filesOfThread(w, threadId).map(({ name }) => name));
  let name = `result.${end}`;
  for (let number = 2; taken.has(name); number += 1) name = `result-${number}.${end}`;
  return name;
}

/** Keeps a result that is too long for the conversation as a file, which the user has as well. */
export async function keepWhole(turn: Turn, result: StepResult): Promise<StepResult> {
  const { text, attachments = [], part } = result;
  if (text.length <= MAX_RESULT || part) return result;
  const isJson = /^\s*[[{]/.test(text);
  const name = nameFor(turn, isJson ? 'json' : 'txt');
  const mime = isJson ? 'application/json' : 'text/plain';
  const content = Buffer.from(text);
  const kept = { name, mime, content, botId: turn.botId, maxBytes: 100 * MB };
  const file = await addFile(turn.w, kept).catch(() => null);
  // What was done is done, also when the storage is full.
  if (!file) return { ...result, text: shorten(text, MAX_RESULT) };
  return {
    ...result,
    text: text.slice(0, MAX_RESULT),
    attachments: [...attachments, attachmentOf(file)],
    part: { name, from: 0, length: text.length },
  };
}
