import { isFailureText } from '../../engine/errorTexts';

const TOAST_ERROR_PATTERN = new RegExp(
  [
    "\\b(?:error|failed|failure|cannot|can't|couldn't)\\b",
    'check the entered data|timed out|timeout',
    'проверьте введённые данные|не удалось|не сохран|ошиб|недоступ|не выполнен|превыш',
  ].join('|'),
  'i',
);

/** More phrases that only occur in notices about failed actions. */
const REFUSAL_PATTERN = new RegExp(
  [
    "\\b(?:(?:could|did) not|does not (?:allow|support)|not (?:saved|performed)|(?:ca|could|did)n[’']t|retry|unavailable)\\b",
    "(?:not|n[’']t|no longer) (?:accept|available|supported|exists)|no connection|session ended",
    'try again|are blocked|already passed|заблокированы|не принимает|уже прошло',
    'повторите|попробуйте|не разрешает|не поддерживает|доступно не|больше нет|нет связи|сессия закончилась',
  ].join('|'),
  'i',
);

/**
 * Returns whether a notice reports an error or a success. Notices are plain texts, so only their
 * wording shows this.
 */
export const getNoticeTone = (notice: string): 'error' | 'success' =>
  isFailureText(notice) || TOAST_ERROR_PATTERN.test(notice) || REFUSAL_PATTERN.test(notice)
    ? 'error'
    : 'success';

/**
 * Returns the position just below the heading of the chat and its tabs, or null if the page has no
 * heading.
 */
export function getNoticeTop(heading: Element | null, windowHeight: number): number | null {
  const box = heading?.getBoundingClientRect();
  if (!heading || !box || box.height <= 0) return null;
  // The heading reserves the space of the tabs as its margin.
  const bottom = box.bottom + (Number.parseFloat(getComputedStyle(heading).marginBottom) || 0);
  return Math.round(Math.max(12, Math.min(bottom + 10, windowHeight / 3)));
}
