/*
 * Builds one self-contained HTML file from an app and the libraries it uses, then downloads it.
 * For each library id, the script and stylesheet are fetched first, then the fonts that the
 * stylesheet names, which are written into it as data URLs. The resulting payloads become inline
 * tags in the head of the page, next to a content policy that blocks network requests. A failed
 * download becomes null instead of an error, so the file is still saved and the returned counts
 * tell the caller what is absent.
 */
import { type LibraryId, sandboxLibraries } from '../../engine/sandbox/libraries';
import { findReachableUrl } from '../../engine/sandbox/reachableUrl';
import { downloadText } from '../code/downloadText';
import { SANDBOX_ORIGIN } from '../sandbox/sandboxOrigin';
import { createTitleElement, findTagEnd, insertAt, removeContentPolicy } from './htmlDocument';

interface LibraryPayload {
  id: LibraryId;
  /** Null if the script could not be fetched. */
  script: string | null;
  /**
   * Null both if the library has no stylesheet and if its download failed. `hasStyle` tells these
   * cases apart, so that only a failed download leaves a note in the file.
   */
  style: string | null;
  hasStyle: boolean;
}

/** Allows the file to run its own scripts, but no network requests. */
const OFFLINE_CONTENT_POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval' blob: data:; style-src 'unsafe-inline' blob: data:; img-src 'self' data: blob:; font-src data: blob:; connect-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none';";

function createLibraryMarkup({ id, script, style, hasStyle }: LibraryPayload): string {
  const attribute = `data-tolva-lib="${id}"`;
  const styleMarkup =
    style !== null
      ? `<style ${attribute}>${style.replace(/<\/style/gi, '<\\/style')}</style>`
      : hasStyle
        ? `<!-- ${id}: stylesheet not embedded (offline copy unavailable) -->`
        : '';
  // An end tag inside the code would close the element early. In a string or regular expression,
  // `<\/script` means the same as `</script`, so the library still behaves as before.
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
  // The date is in UTC, so an export late in the evening west of Greenwich can carry the next
  // day's date.
  const date = today.toISOString().slice(0, 10);
  const banner = `<!-- Tolva Canvas · offline export · ${date} -->`;
  const heading = createTitleElement(title);
  const libraryBlock = libraries.map(createLibraryMarkup).join('\n');
  const policy = `<meta http-equiv="Content-Security-Policy" content="${OFFLINE_CONTENT_POLICY}">`;
  // A policy in a meta element governs only what follows it, so it has to precede the libraries
  // and the page's own scripts.
  const additions = `${policy}<meta charset="utf-8">`;
  // This has to happen before the tags are located, because removing text shifts the positions
  // used for insertion.
  const text = removeContentPolicy(html);

  const head = findTagEnd(text, 'head');
  // The page keeps its own title here, so `heading` is left out. The libraries go to the start of
  // the head, where they run before the page's inline scripts.
  if (head !== null) {
    return `${banner}\n${insertAt(text, head, `${additions}\n${libraryBlock}`)}`;
  }
  const root = findTagEnd(text, 'html');
  if (root !== null) {
    const newHead = `<head>${additions}${heading}\n${libraryBlock}</head>`;
    return `${banner}\n${insertAt(text, root, newHead)}`;
  }
  // Without a head or html tag, the text is treated as a fragment and becomes the body of a new
  // page.
  const viewport = '<meta name="viewport" content="width=device-width,initial-scale=1">';
  return `<!doctype html>\n${banner}\n<html><head>${additions}${viewport}${heading}\n${libraryBlock}</head><body>\n${text}\n</body></html>`;
}

export interface OfflineExportResult {
  /** Number of libraries whose script is part of the file. */
  inlined: number;
  /** Number of libraries whose script could not be fetched, the same as `missing`. */
  linked: number;
  missing: number;
  /** Number of embedded fonts. Only math formulas need them. */
  fonts: number;
}

async function fetchBody<Body>(
  url: string,
  timeout: number,
  read: (response: Response) => Promise<Body>,
): Promise<Body | null> {
  try {
    const response = await fetch(url, {
      credentials: 'omit',
      mode: 'cors',
      referrerPolicy: 'no-referrer',
      signal: AbortSignal.timeout(timeout),
    });
    // The `await` keeps a failure while reading the body inside this `try`. The timeout also
    // covers that phase, not just the wait for the headers.
    return response.ok ? await read(response) : null;
  } catch {
    return null;
  }
}

export const fetchText = (url: string, timeout = 4000): Promise<string | null> =>
  fetchBody(url, timeout, (response) => response.text());

export const fetchDataUrl = (url: string, type: string, timeout = 4000): Promise<string | null> =>
  fetchBody(url, timeout, async (response) => {
    // `btoa` accepts only characters up to code 255, so each byte becomes one character. For
    // example, 70,000 bytes are converted in parts of 32,768, 32,768 and 4,464.
    const bytes = new Uint8Array(await response.arrayBuffer());
    let binary = '';
    // Converts the bytes in parts, because some browsers throw if a call has too many arguments.
    for (let start = 0; start < bytes.length; start += 32_768) {
      binary += String.fromCharCode(...bytes.subarray(start, start + 32_768));
    }
    return `data:${type};base64,${btoa(binary)}`;
  });

/**
 * The `g` flag is required by `matchAll`. It also makes `exec` remember its position, which is why
 * `inlineLibraryFonts` runs a fresh copy without the flag.
 */
const fontReference = /url\(\s*["']?(fonts\/[\w.-]+\.woff2)["']?\s*\)/g;

/** Embeds the fonts of a library's stylesheet as data URLs. All other URLs are removed. */
export function inlineLibraryFonts(style: string, fonts: Map<string, string>): string {
  return style
    .replace(/@font-face\s*\{[^}]*\}/g, (rule) => {
      const path = new RegExp(fontReference.source).exec(rule)?.[1];
      const data = path && fonts.get(path);
      // A rule whose font was not fetched is dropped as a whole, so the text falls back to another
      // font of its family list.
      if (!data || !/^data:font\/woff2;base64,[A-Za-z0-9+/=]+$/.test(data)) return '';
      return rule.replace(/src\s*:[^;}]*/, () => `src:url(${data}) format("woff2")`);
    })
    .replace(/url\(\s*(?!\s*["']?data:)[^)]*\)/gi, 'none');
}

async function fetchLibrary(id: LibraryId): Promise<{ payload: LibraryPayload; fonts: number }> {
  const folder = await findReachableUrl(`${SANDBOX_ORIGIN}/v1/lib`);
  // An id without an entry yields no file names, so its script stays null and counts as missing.
  const library = sandboxLibraries.find((one) => one.id === id);
  const fetchFile = (name: string | undefined) => (name ? fetchText(`${folder}/${name}`) : null);
  const [script, style] = await Promise.all([
    fetchFile(library?.script),
    fetchFile(library?.style),
  ]);
  // Fonts can be requested only after the stylesheet has arrived. The set avoids fetching a file
  // twice if several rules name it.
  const paths = new Set([...(style ?? '').matchAll(fontReference)].map((match) => match[1] ?? ''));
  const fonts = new Map<string, string>();
  await Promise.all(
    [...paths].map(async (path) => {
      const data = await fetchDataUrl(`${folder}/${path}`, 'font/woff2');
      if (data) fonts.set(path, data);
    }),
  );
  const inlinedStyle = style === null ? null : inlineLibraryFonts(style, fonts);
  return {
    payload: { id, script, style: inlinedStyle, hasStyle: library?.style !== undefined },
    fonts: fonts.size,
  };
}

/** Saves an app and its libraries as one HTML file that runs without a network. */
export async function exportOfflineHtml(
  fileName: string,
  html: string,
  title: string,
  libraries: LibraryId[],
): Promise<OfflineExportResult> {
  // `Promise.all` keeps the order of `libraries` whichever download ends first, so the scripts are
  // embedded in the order the caller gave.
  const fetched = await Promise.all(libraries.map(fetchLibrary));
  const payloads = fetched.map(({ payload }) => payload);
  const file = buildOfflineDocument(html, title, payloads);
  downloadText(fileName, file, 'text/html;charset=utf-8');
  // Only scripts count. With three libraries and one failed script, the result is `inlined` 2 and
  // `missing` 1, even if a stylesheet failed too.
  const inlined = payloads.filter(({ script }) => script !== null).length;
  const missing = payloads.length - inlined;
  const fonts = fetched.reduce((sum, library) => sum + library.fonts, 0);
  return { inlined, linked: missing, missing, fonts };
}
