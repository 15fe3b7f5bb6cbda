import { phrase, type TextValues } from '../../base/words/language';
import { readBranch } from '../../homes/threads/history';
import type { Turn } from './turn';

/** Puts a remark before the answer, unless the conversation has it already. */
export function sayOnce(turn: Turn, { text, values }: { text: string; values?: TextValues }): void {
  const remark = phrase(turn.w, text, values);
  const isSaid =
    turn.draft.text.includes(remark) ||
    readBranch(turn.w, turn.threadId).some(({ notice }) => notice?.includes(remark));
  if (!isSaid) turn.draft.remark(remark);
}
