/*
 * Checks which strategy a request gets and which files are taken from the HTML of a page.
 * strategyFor fills in a plain GET, so each row of the table names only what differs from it; null
 * means that the request is left to the browser.
 */
import { expect, it } from 'vitest';
import { assetUrlsFromHtml, chooseStrategy } from './routes';

const place = { scope: 'https://tolva.example/' };

function strategyFor(
  path: string,
  change: { method?: string; mode?: string; accept?: string } = {},
) {
  const { method = 'GET', mode = 'no-cors', accept = '*/*' } = change;
  // A path is resolved against the scope, while a full address of another origin stays as it is.
  const url = new URL(path, place.scope).href;
  const request = { url, method, mode: mode as RequestMode, headers: new Headers({ accept }) };
  return chooseStrategy(request, place);
}

it.each([
  ['/', {}, 'navigation'],
  ['/pair', { mode: 'navigate' }, 'navigation'],
  ['/any', { accept: 'text/html' }, 'navigation'],
  ['/assets/app-1.js', {}, 'cache-first'],
  ['/icons/icon-32.PNG?v=1', {}, 'revalidate'],
  ['/any', {}, null],
  ['/assets/app-1.js', { method: 'POST' }, null],
  ['https://other.example/a.js', {}, null],
  ['/api', {}, null],
  ['/deep/api/picture.png', {}, null],
  ['/apis.js', {}, 'revalidate'],
  ['/updates/latest.json', {}, null],
  ['/feed/announcements.json', {}, null],
  ['/connector-hub/aggregator-health.json', {}, null],
  ['/assets/worker.mjs', {}, null],
  ['/canvas.v3.html?origin=x', { mode: 'navigate' }, null],
  ['/v1/lib/katex.css', {}, null],
  ['/s/a-shared-page', { mode: 'navigate' }, null],
  ['/tolva.dmg', { mode: 'navigate' }, null],
  ['/stream', { accept: 'text/event-stream', mode: 'navigate' }, null],
])('handles %s with %o by the strategy %s', (path, change, expected) => {
  expect(strategyFor(path, change)).toBe(expected);
});

it('finds the static files in the HTML of the page without duplicates', () => {
  // The script appears twice but is listed once, and the icon loses its query. An address with a
  // fragment, one without a file extension, and the link in the anchor tag are left out.
  const html = `
    <link rel="icon" href="/icons/a.png?v=1"><SCRIPT type="module" src='/assets/app.js'></SCRIPT>
    <link rel="modulepreload" crossorigin href="/assets/app.js"><link href="style.css">
    <script src="https://other.example/x.js"></script><script src="//other.example/y.js"></script>
    <link href="data:image/png;base64,a.png"><link href="/api/file.css"><a href="/page.js"></a>
    <link href="/part.css#x"><link href="/page">`;
  expect(assetUrlsFromHtml(html, place)).toEqual([
    'https://tolva.example/icons/a.png',
    'https://tolva.example/assets/app.js',
    'https://tolva.example/style.css',
  ]);
});
