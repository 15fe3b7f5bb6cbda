import { putFormulasBack, takeFormulas } from '../../rich/formulas';
import { fileMarker } from '../links/fileLinks';
import { isTooHeavy } from '../parse/limits';
import { parseMarkdown } from '../parse/parseMarkdown';
import { relayParenLinksSeq59 } from '../text/outsideCode';
import { noteMarker, resolveReferences } from '../text/references';
import { splitStreamingBlocks } from '../text/splitStreamingBlocks';
import { escapeHtml } from './escapeHtml';
import type { ClipboardContent } from './writeRichClipboard';
import { writeHtml, writePlain } from './writeTree';

/** A message as formatted text for word processors and as plain text for everything else. */
export function markdownToClipboardSeq59(markdown: string): ClipboardContent {
  const text = relayParenLinksSeq59(markdown.replace(fileMarker, ''));
  const asWritten = () => ({
    html: `<p>${escapeHtml(text).replace(/\r?\n/g, '<br>')}</p>`,
    plain: text,
  });
  const { blocks, notes } = resolveReferences(splitStreamingBlocks(text));
  const texts = blocks.map((block) => block.text);
  const noteTexts = notes.map((note) => note.text);
  if ([...texts, ...noteTexts].some(isTooHeavy)) return asWritten();
  const numbered = noteTexts.map((note, position) => `\\[${position + 1}] ${note}`);
  const marked = takeFormulas([...texts, ...numbered].join('\n\n'));
  const escaped = marked.formulas.map((formula) => ({
    ...formula,
    source: escapeHtml(formula.source),
  }));
  try {
    const tree = parseMarkdown(marked.text.replace(noteMarker, '\\[$1]'));
    const plain = putFormulasBack(writePlain(tree), marked.formulas)
      .replace(/\n{3,}/g, '\n\n')
      .trim();
    return { html: putFormulasBack(writeHtml(tree), escaped), plain };
  } catch {
    return asWritten();
  }
}
