import type { TextValues } from '../../base/texts/language';
import { readBranch } from '../../workspaces/threads/threadContext';
import { formatAnswer } from './formatAnswer';
import type { Turn } from './turn';

/** The notices that need no further check, because reading a long conversation takes time. */
const knownNotices = new WeakMap<Turn, Set<string>>();

/** Adds a notice before the answer, unless the conversation already contains it. */
export function addNoticeOnce(
  turn: Turn,
  { text, values }: { text: string; values?: TextValues },
): void {
  const noticeText = formatAnswer(turn, text, values);
  const known = knownNotices.get(turn) ?? new Set();
  knownNotices.set(turn, known);
  if (known.has(noticeText)) return;
  known.add(noticeText);
  const isKnown =
    turn.draft.text.includes(noticeText) ||
    readBranch(turn.w, turn.threadId).some(({ notice }) => notice?.includes(noticeText));
  if (!isKnown) turn.draft.addNotice(noticeText);
}
