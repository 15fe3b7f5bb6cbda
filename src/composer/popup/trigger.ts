import type { SuggestionKind, Trigger } from './types';

const longestQuery = 40;
const typedTrigger = new RegExp(`(?:^|[\\s(])([/@])([^\\s/@]{0,${longestQuery}})$`);

/** "/" counts at the start of a line, "@" at the start of a word. */
export function composerTriggerAt(text: string, caret: number): Trigger | null {
  if (caret < 1 || caret > text.length) return null;
  // The longest query, its sign and what stands before it: a long text is not searched for each key.
  const nearby = text.slice(Math.max(0, caret - longestQuery - 2), caret);
  const [, kind, query = ''] = typedTrigger.exec(nearby) ?? [];
  if (!kind) return null;
  const start = caret - query.length - 1;
  const lineStart = text.lastIndexOf('\n', start) + 1;
  if (kind === '/' && text.slice(lineStart, start).trim()) return null;
  return { kind: kind as SuggestionKind, query, start, end: caret };
}

/** Puts a text in place of the trigger, and a space behind it unless one follows or none is needed. */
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
