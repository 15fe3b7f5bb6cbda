/*
 * Turns one message into two clipboard formats by way of a single syntax tree. References and
 * footnotes are resolved block by block, and formulas are taken out before parsing and put back
 * after serializing, so that their characters are not read as Markdown. Text that is too complex,
 * or that makes a step from parsing onwards throw, is copied as its source, with only links and
 * file markers adjusted.
 */
import { extractFormulas, restoreFormulas } from '../../formulasAndDiagrams/extractFormulas';
import { fileMarker } from '../links/fileLinks';
import { parseMarkdown } from '../parse/parseMarkdown';
import { isTooComplex } from '../parse/parserLimits';
import { relayParenLinksSeq59 } from '../text/outsideCode';
import { footnoteMarker, resolveReferences } from '../text/references';
import { splitStreamingBlocks } from '../text/splitStreamingBlocks';
import { escapeHtml } from './escapeHtml';
import { treeToHtml, treeToText } from './serializeTree';
import type { ClipboardContent } from './writeRichClipboard';

/** Converts a message to HTML for word processors and to plain text for all other programs. */
export function markdownToClipboardSeq59(markdown: string): ClipboardContent {
  const text = relayParenLinksSeq59(markdown.replace(fileMarker, ''));
  const createPlainContent = () => ({
    html: `<p>${escapeHtml(text).replace(/\r?\n/g, '<br>')}</p>`,
    plain: text,
  });
  const { blocks, notes } = resolveReferences(splitStreamingBlocks(text));
  const texts = blocks.map((block) => block.text);
  const noteTexts = notes.map((note) => note.text);
  if ([...texts, ...noteTexts].some(isTooComplex)) return createPlainContent();
  // The escaped bracket keeps "[1]" literal, in the same form as the footnote markers in the text.
  const numberedNotes = noteTexts.map((note, position) => `\\[${position + 1}] ${note}`);
  const extracted = extractFormulas([...texts, ...numberedNotes].join('\n\n'));
  // These sources are inserted into finished HTML, so they must be escaped beforehand. The plain
  // text gets the originals.
  const escapedFormulas = extracted.formulas.map((formula) => ({
    ...formula,
    source: escapeHtml(formula.source),
  }));
  try {
    const tree = parseMarkdown(extracted.text.replace(footnoteMarker, '\\[$1]'));
    const plain = restoreFormulas(treeToText(tree), extracted.formulas)
      .replace(/\n{3,}/g, '\n\n')
      .trim();
    return { html: restoreFormulas(treeToHtml(tree), escapedFormulas), plain };
  } catch {
    return createPlainContent();
  }
}
