/*
 * Builds a single HTML file from an app's page, with a dated banner, a content policy, a charset
 * and the libraries written into it. Libraries become inline style and script elements, or a
 * comment where their text is missing. Where these parts go depends on whether the page has a
 * head, only an `html` tag, or neither.
 */
import type { LibraryId } from '../../engine/sandbox/libraries';
import { createTitleElement, findTagEnd, insertAt, removeContentPolicy } from './htmlDocument';

export interface LibraryPayload {
  id: LibraryId;
  /** Null if the script could not be fetched. */
  script: string | null;
  style: string | null;
  /**
   * Tells a library without a stylesheet from one whose stylesheet is missing: only the second
   * leaves a comment in the file.
   */
  hasStyle: boolean;
}

/** Allows the file to run its own scripts, but no network requests. */
export const OFFLINE_CONTENT_POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval' blob: data:; style-src 'unsafe-inline' blob: data:; img-src 'self' data: blob:; font-src data: blob:; connect-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none';";

function createLibraryMarkup({ id, script, style, hasStyle }: LibraryPayload): string {
  const attribute = `data-tolva-lib="${id}"`;
  const styleMarkup =
    style !== null
      ? `<style ${attribute}>${style.replace(/<\/style/gi, '<\\/style')}</style>`
      : hasStyle
        ? `<!-- ${id}: stylesheet not embedded (offline copy unavailable) -->`
        : '';
  // The parser would end the element at the first `</script`, even inside a string. With the
  // backslash it reads on, and in a JavaScript string `<\/` still means `</`.
  const scriptMarkup =
    script !== null
      ? `<script ${attribute}>${script.replace(/<\/script/gi, '<\\/script')}</script>`
      : `<!-- ${id}: not embedded (offline copy unavailable); the file makes 0 network requests -->`;
  return styleMarkup + scriptMarkup;
}

/** Builds the HTML document of an app with its libraries embedded. */
export function buildOfflineDocument(
  html: string,
  title: string,
  libraries: LibraryPayload[],
  today = new Date(),
): string {
  // The date in UTC, which may differ from the local day around midnight.
  const date = today.toISOString().slice(0, 10);
  const banner = `<!-- Tolva Canvas · offline export · ${date} -->`;
  const heading = createTitleElement(title);
  const libraryBlock = libraries.map(createLibraryMarkup).join('\n');
  const policy = `<meta http-equiv="Content-Security-Policy" content="${OFFLINE_CONTENT_POLICY}">`;
  const additions = `${policy}<meta charset="utf-8">`;
  // Browsers enforce all policies of a page together, so an old one could still block the embedded
  // scripts. This must come before the positions are searched, since it shortens the text.
  const text = removeContentPolicy(html);

  // Right after the start tag, the policy and the libraries precede the page's own scripts. No
  // title is added here, so the page keeps its own.
  const head = findTagEnd(text, 'head');
  if (head !== null) {
    return `${banner}\n${insertAt(text, head, `${additions}\n${libraryBlock}`)}`;
  }
  const root = findTagEnd(text, 'html');
  if (root !== null) {
    const newHead = `<head>${additions}${heading}\n${libraryBlock}</head>`;
    return `${banner}\n${insertAt(text, root, newHead)}`;
  }
  // A fragment gets a complete document around it, including the doctype.
  const viewport = '<meta name="viewport" content="width=device-width,initial-scale=1">';
  return `<!doctype html>\n${banner}\n<html><head>${additions}${viewport}${heading}\n${libraryBlock}</head><body>\n${text}\n</body></html>`;
}
