import type { Workspace } from '../context';
import type { MessageRecord } from '../wire';
import { withoutTags } from '../workspace/attachments';
import { changeThread, findThread } from '../workspace/threads';
import { readBranch, shorten } from './history';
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

/** Puts a summary in the place of the oldest messages when a conversation outgrows its model. */
export async function keepWithin(
  w: Workspace,
  threadId: string,
  { room, ask }: Window,
): Promise<boolean> {
  const branch = readBranch(w, threadId);
  const texts = branch.map(wordsOf);
  const sizes = texts.map(countTokens);
  if (sizes.reduce((sum, size) => sum + size, 0) <= room) return false;
  const lastQuestion = branch.findLastIndex(({ role }) => role === 'user');
  const old = Math.min(countOld(sizes, room), lastQuestion);
  if (old <= 0) return false;
  let summary = findThread(w, threadId).settings.contextSummary ?? '';
  for (let next = 0; next < old; ) {
    let piece = '';
    do {
      piece += shorten(texts[next] ?? '', room);
      next += 1;
    } while (next < old && countTokens(piece) + (sizes[next] ?? 0) < room * 0.8);
    summary = await ask(`${task}\n\n${summary && `Earlier: ${summary}\n\n`}${piece}`);
  }
  const contextFrom = branch[old - 1]?.id;
  changeThread(w, threadId, { contextFrom, contextSummary: summary });
  return true;
}
