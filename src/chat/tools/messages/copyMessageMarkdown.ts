/*
 * Copies a message as rich text, at once if the Markdown helpers are loaded and otherwise through
 * a writer that waits for them.
 */
import { writeClipboardText } from '../../../content/clipboard';
import {
  writeRichClipboardLazy,
  writeRichClipboardSeq59,
} from '../../../content/markdown/copy/writeRichClipboard';
import { loadMarkdownHelpers, markdownHelpersIfLoaded } from '../../../content/markdown/loaders';

/** Copies a message with its formatting. Resolves to whether that succeeded. */
export function copyMessageMarkdown(text: string): Promise<boolean> {
  const helpers = markdownHelpersIfLoaded();
  if (helpers) {
    return writeRichClipboardSeq59(helpers.markdownToClipboardSeq59(text), writeClipboardText);
  }
  // The function itself is passed on, not its result, so the writer can be called during the
  // click, before loading ends. Browsers may refuse clipboard access once the click is long past.
  const convert = async () => (await loadMarkdownHelpers()).markdownToClipboardSeq59(text);
  return writeRichClipboardLazy(convert, writeClipboardText, text);
}
