import type { SuggestionKind, Trigger } from './types';

const maxQueryLength = 40;
const triggerPattern = new RegExp(`(?:^|[\\s(])([/@])([^\\s/@]{0,${maxQueryLength}})$`);

/**
 * Finds a "/" or "@" before the caret that opens the suggestions. "/" counts only at the start of
 * a line, "@" at the start of a word.
 */
export function composerTriggerAt(text: string, caret: number): Trigger | null {
  if (caret < 1 || caret > text.length) return null;
  // Searches only the characters that a trigger can cover, because this runs on each keystroke.
  // The extra two are the trigger character and the one before it.
  const nearby = text.slice(Math.max(0, caret - maxQueryLength - 2), caret);
  const [, kind, query = ''] = triggerPattern.exec(nearby) ?? [];
  if (!kind) return null;
  const start = caret - query.length - 1;
  const lineStart = text.lastIndexOf('\n', start) + 1;
  if (kind === '/' && text.slice(lineStart, start).trim()) return null;
  return { kind: kind as SuggestionKind, query, start, end: caret };
}

/**
 * Replaces the trigger and its query with the selected text, and adds a space unless one follows.
 */
export function insertSuggestion(
  text: string,
  { start, end }: Pick<Trigger, 'start' | 'end'>,
  inserted: string,
): { value: string; caret: number } {
  const after = text.slice(end);
  const space = inserted && !after.startsWith(' ') ? ' ' : '';
  const before = text.slice(0, start) + inserted + space;
  return { value: before + after, caret: before.length };
}
