import type { TextValues } from '../../base/texts/language';
import { readBranch } from '../../workspaces/threads/threadContext';
import { formatAnswer } from './formatAnswer';
import type { Turn } from './turn';

/** Adds a notice before the answer, unless the conversation already contains it. */
export function addNoticeOnce(
  turn: Turn,
  { text, values }: { text: string; values?: TextValues },
): void {
  const noticeText = formatAnswer(turn, text, values);
  const isKnown =
    turn.draft.text.includes(noticeText) ||
    readBranch(turn.w, turn.threadId).some(({ notice }) => notice?.includes(noticeText));
  if (!isKnown) turn.draft.addNotice(noticeText);
}
