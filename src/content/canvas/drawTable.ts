import { inlineText } from '../markdown/parse/inlineText';
import { readBlock } from '../markdown/parse/readBlock';
import { parseMarkdownTables, tableToHtml } from './artifacts';

/** The first table of a text as HTML, with the words that its cells have in the chat. */
export function drawTable(code: string): string {
  const [found] = parseMarkdownTables(code);
  if (!found) return '';
  const tree = readBlock(found.raw)?.children.find(({ type }) => type === 'table');
  if (tree?.type !== 'table') return tableToHtml(found.table);
  const [head = [], ...rows] = tree.children.map((row) => row.children.map(inlineText));
  return tableToHtml({ head, rows });
}
