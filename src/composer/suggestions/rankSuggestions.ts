/*
 * Scores each suggestion against the typed query, drops those that do not match and returns the
 * best ones. A lower score is better.
 */
import type { SuggestionItem } from './types';

/**
 * Must stay above every score of a real match, because the filter keeps only lower scores.
 */
const noMatch = 4;

function getMatchScore({ label, hint = '' }: SuggestionItem, query: string): number {
  const name = label.toLocaleLowerCase();
  if (name.startsWith(query)) return 0;
  // Finds later words: "re" matches "weekly-Report" here with score 1.
  if (name.split(/[\s\-_.]+/).some((word) => word.startsWith(query))) return 1;
  if (name.includes(query)) return 2;
  return hint.toLocaleLowerCase().includes(query) ? 3 : noMatch;
}

/** Sorts the suggestions by how well they match. Equal matches keep their order. */
export function rankSuggestions(
  items: SuggestionItem[],
  query: string,
  limit = 8,
): SuggestionItem[] {
  // An empty query skips the scoring and returns the first items in their given order.
  const wanted = query.trim().toLocaleLowerCase();
  if (!wanted) return items.slice(0, limit);
  return items
    .map((item) => ({ item, score: getMatchScore(item, wanted) }))
    .filter(({ score }) => score < noMatch)
    .sort((a, b) => a.score - b.score)
    .slice(0, limit)
    .map(({ item }) => item);
}
