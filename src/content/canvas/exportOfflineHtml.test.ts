// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SANDBOX_ORIGIN } from '../sandbox/sandboxOrigin';
import { buildOfflineDocument, exportOfflineHtml, inlineLibraryFonts } from './exportOfflineHtml';

/**
 * A fixed date makes the banner predictable.
 */
const today = new Date('2026-12-21T10:00:00Z');
const banner = '<!-- Tolva Canvas · offline export · 2026-12-21 -->\n';

// The first page keeps its own title, while the second gets a new head with one. Its `<header>`
// begins with the same letters as `head` and must not be taken for it. The angle brackets of `My
// <app>` are dropped from the title.
test.each([
  [
    'a document with a head',
    '<!doctype html><html><head lang="a"><title>x</title></head>',
    /^<!doctype html><html><head lang="a"><meta http-equiv="Content-Security-Policy"[^>]*><meta charset="utf-8">\n<title>x/,
  ],
  [
    'a document without a head',
    '<html><header>x',
    /^<html><head><meta [^>]*><meta charset="utf-8"><title>My app<\/title>\n<\/head><header>x$/,
  ],
])('adds the content security policy to %s', (_, html, expected) => {
  const text = buildOfflineDocument(html, 'My <app>', [], today);
  expect(text.startsWith(banner)).toBe(true);
  expect(text.slice(banner.length)).toMatch(expected);
});

test('wraps a fragment in a document, and replaces its content security policy', () => {
  // Single quotes, lower case and another attribute before `http-equiv` must not hide the old
  // policy. The count below proves that only the new one is left.
  const html = '<meta content="a" http-equiv=\'content-security-policy\'><p>x</p>';
  const text = buildOfflineDocument(html, '', [], today);
  expect(text).toMatch(/^<!doctype html>\n<!-- .* -->\n<html><head>/);
  expect(text).toMatch(/<title>Tolva<\/title>\n<\/head><body>\n<p>x<\/p>\n<\/body><\/html>$/);
  expect(text.match(/http-equiv/g)).toHaveLength(1);
});

test('escapes embedded libraries so that their tags cannot end early', () => {
  // The three entries cover a library that is embedded whole, one without a script or stylesheet,
  // and one whose stylesheet exists but is missing. `$&` would be expanded if library text served
  // as a replacement pattern, so it has to come out unchanged.
  const text = buildOfflineDocument(
    '<head>',
    '',
    [
      { id: 'katex', script: 'a="</SCRIPT>$&"', style: 'b{}</style>', hasStyle: true },
      { id: 'echarts', script: null, style: null, hasStyle: false },
      { id: 'katex', script: null, style: null, hasStyle: true },
    ],
    today,
  );
  expect(text).toContain(
    '<style data-tolva-lib="katex">b{}<\\/style></style><script data-tolva-lib="katex">a="<\\/script>$&"</script>\n<!-- echarts: not embedded (offline copy unavailable); the file makes 0 network requests -->\n<!-- katex: stylesheet not embedded (offline copy unavailable) --><!-- katex: not embedded',
  );
});

test('removes references to external files from the styles', () => {
  // The first face keeps its known font as a data URL and loses the `.ttf` source, which is not in
  // the map. The second face has no source left and disappears whole. The external background
  // becomes `none`, and the one that is already a data URL stays.
  const style =
    '@font-face{font-family:A;src:url(fonts/A-1.woff2) format("woff2"),url(fonts/A.ttf);x:y}' +
    '@font-face{src:url(\'fonts/B.woff2\')}a{background:url(x.png)}b{background:url( "data:,x")}';
  const fonts = new Map([['fonts/A-1.woff2', 'data:font/woff2;base64,AA==']]);
  expect(inlineLibraryFonts(style, fonts)).toBe(
    '@font-face{font-family:A;src:url(data:font/woff2;base64,AA==) format("woff2");x:y}' +
      'a{background:none}b{background:url( "data:,x")}',
  );
});

let saved: Blob[];
beforeEach(() => {
  saved = [];
  // Collects each blob that is offered for download, so that the test can read the file's content.
  URL.createObjectURL = (blob) => {
    saved.push(blob as Blob);
    return 'blob:x';
  };
  URL.revokeObjectURL = vi.fn();
  // Keeps the download link from starting a navigation in the test environment.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
});
// Puts the real `fetch` back after a test has replaced it.
afterEach(() => vi.unstubAllGlobals());

test('saves the file with the libraries that could be loaded', async () => {
  // The script of `chartjs` and the font `B.woff2` are left out on purpose, so the fake `fetch`
  // answers them with 404.
  const files: Record<string, string> = {
    'katex.js': 'KATEX',
    'katex.css': '@font-face{src:url(fonts/A.woff2)}@font-face{src:url(fonts/B.woff2)}',
    'fonts/A.woff2': 'abc',
  };
  vi.stubGlobal('fetch', async (url: string) => {
    const text = files[url.replace(`${SANDBOX_ORIGIN}/v1/lib/`, '')];
    return text === undefined ? new Response('', { status: 404 }) : new Response(text);
  });
  const result = await exportOfflineHtml('a.html', '<p>', 'A', ['chartjs', 'katex']);
  // One of the two libraries is inlined, and one of the two fonts. A missing file doesn't stop the
  // export.
  expect(result).toEqual({ inlined: 1, linked: 1, missing: 1, fonts: 1 });
  const text = (await saved[0]?.text()) ?? '';
  // `YWJj` is `abc` in Base64, so the font's bytes did reach the stylesheet.
  expect(text).toContain('src:url(data:font/woff2;base64,YWJj)');
  expect(text).toContain('chartjs: not embedded');
});
