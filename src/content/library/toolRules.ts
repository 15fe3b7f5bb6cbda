/*
 * Holds the rules for a tool's title, its category and the library search. They work only on their
 * arguments and store nothing. Titles taken from a page go through the same clean-up as other
 * titles.
 */
import { collapseWhitespace } from '../../engine/collapseWhitespace';
import { includesText } from '../../i18n/includesText';
import type { CanvasTool, ToolCategory } from './types';

/**
 * The second trim is needed because the cut at 120 characters can fall just after a space.
 */
export const cleanToolTitle = (title: string): string =>
  collapseWhitespace(title).slice(0, 120).trim();

/**
 * The first category with a match wins, so the order matters. The entries are lower-case parts of
 * words: "отел" finds "Отели" in its different forms.
 */
const categoryKeywords: [ToolCategory, string[]][] = [
  ['travel', 'отел hotel перел flight рейс вилл villa яхт yacht поездк trip itinerar'.split(' ')],
  ['dining', ['ресторан', 'restaurant', 'кухн', 'cuisine', 'столик', 'table for']],
  ['finance', 'бюджет budget смет цен price тариф plan $ €'.split(' ')],
  ['charts', ['chart', 'график', 'диаграм']],
];

export function guessToolCategory(title: string, html: string): ToolCategory {
  const text = `${title.toLowerCase()} ${html.slice(0, 4000).toLowerCase()}`;
  // Without any keyword the result is `other`.
  const found = categoryKeywords.find(([, words]) => words.some((word) => text.includes(word)));
  return found?.[0] ?? 'other';
}

const entities = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };

/** Returns the text between the first start tag and the following end tag, without markup. */
function getElementText(html: string, start: RegExp, end: RegExp): string {
  const opened = start.exec(html);
  if (!opened) return '';
  const rest = html.slice(opened.index + opened[0].length);
  const length = rest.search(end);
  // A missing end tag gives an empty text, so the caller tries the next source instead of using
  // the rest of the page as a title.
  if (length < 0) return '';
  let text = rest.slice(0, length).replace(/<[^<>]*>/g, ' ');
  for (const [name, sign] of Object.entries(entities)) text = text.replaceAll(`&${name};`, sign);
  return cleanToolTitle(text);
}

/** Returns the page's title, else its first heading, else the fallback. */
export const toolTitleFromHtml = (html: string, fallback: string): string =>
  getElementText(html, /<title[^<>]*>/i, /<\/title\s*>/i) ||
  getElementText(html, /<h1\b[^<>]*>/i, /<\/h1\s*>/i) ||
  fallback;

/** Searches the tools and sorts them by last change, newest first. */
export function queryTools(
  tools: readonly CanvasTool[],
  search: string,
  isArchive: boolean,
): CanvasTool[] {
  // `filter` returns a new array, so sorting it leaves the caller's list unchanged.
  return tools
    .filter(
      ({ archived, title, category }) =>
        archived === isArchive && (includesText(title, search) || includesText(category, search)),
    )
    .sort((one, other) => other.updatedAt - one.updatedAt);
}
