import { holdsText } from '../../i18n/holdsText';
import { collapse } from '../sandbox/measures';
import type { CanvasTool, ToolCategory } from './types';

export const cleanToolTitle = (title: string): string => collapse(title).slice(0, 120).trim();

const categoryWords: [ToolCategory, string[]][] = [
  ['travel', 'отел hotel перел flight рейс вилл villa яхт yacht поездк trip itinerar'.split(' ')],
  ['dining', ['ресторан', 'restaurant', 'кухн', 'cuisine', 'столик', 'table for']],
  ['finance', 'бюджет budget смет цен price тариф plan $ €'.split(' ')],
  ['charts', ['chart', 'график', 'диаграм']],
];

export function guessToolCategory(title: string, html: string): ToolCategory {
  const text = `${title.toLowerCase()} ${html.slice(0, 4000).toLowerCase()}`;
  const found = categoryWords.find(([, words]) => words.some((word) => text.includes(word)));
  return found?.[0] ?? 'other';
}

const entities = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" };

/** What stands between the first start tag and the next end tag, without markup. */
function textOfElement(html: string, start: RegExp, end: RegExp): string {
  const opened = start.exec(html);
  if (!opened) return '';
  const rest = html.slice(opened.index + opened[0].length);
  const length = rest.search(end);
  if (length < 0) return '';
  let text = rest.slice(0, length).replace(/<[^<>]*>/g, ' ');
  for (const [name, sign] of Object.entries(entities)) text = text.replaceAll(`&${name};`, sign);
  return cleanToolTitle(text);
}

/** What a page calls itself. */
export const toolTitleFromHtml = (html: string, fallback: string): string =>
  textOfElement(html, /<title[^<>]*>/i, /<\/title\s*>/i) ||
  textOfElement(html, /<h1\b[^<>]*>/i, /<\/h1\s*>/i) ||
  fallback;

/** The tools that a search finds, the last changed first. */
export function queryTools(
  tools: readonly CanvasTool[],
  search: string,
  isArchive: boolean,
): CanvasTool[] {
  return tools
    .filter(
      ({ archived, title, category }) =>
        archived === isArchive && (holdsText(title, search) || holdsText(category, search)),
    )
    .sort((one, other) => other.updatedAt - one.updatedAt);
}
