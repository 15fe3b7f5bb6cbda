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
  if ([...blocks, ...notes].some(isTooHeavy)) return asWritten();
  const numbered = notes.map((note, position) => `\\[${position + 1}] ${note}`);
  try {
    const tree = parseMarkdown([...blocks, ...numbered].join('\n\n').replace(noteMarker, '\\[$1]'));
    const plain = writePlain(tree)
      .replace(/\n{3,}/g, '\n\n')
      .trim();
    return { html: writeHtml(tree), plain };
  } catch {
    return asWritten();
  }
}
