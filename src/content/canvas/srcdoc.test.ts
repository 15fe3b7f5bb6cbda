// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { buildCanvasSrcdoc } from './srcdoc';

const read = (html: string) => new DOMParser().parseFromString(html, 'text/html');
/**
 * Looks only in the head, so a policy that the parser moved into the body counts as missing.
 */
const policyOf = (page: Document) =>
  page.head.querySelector('meta[http-equiv="Content-Security-Policy"]')?.getAttribute('content');

// The cases cover fragments, whole documents, an uppercase head with attributes, and `<header>`,
// which begins like `<head` but is not one.
it.each([
  ['html', '<p id="it">x</p>'],
  ['html', '<html lang="de"><body><p id="it">x</p></body></html>'],
  ['html', '<!doctype html><HEAD class="a"><title>T</title></HEAD><p id="it">x</p>'],
  ['html', '<header>h</header><p id="it">x</p>'],
  ['svg', '<svg id="it"></svg>'],
] as const)('puts the content security policy first in %s %s', (kind, code) => {
  const page = read(buildCanvasSrcdoc(kind, code));
  expect(page.body.querySelector('#it')).not.toBeNull();
  expect(policyOf(page)).toContain("connect-src 'none'");
  // The second element of the head carries the policy, so the page's own head content comes after
  // it.
  expect(page.head.children[1]?.hasAttribute('http-equiv')).toBe(true);
});

it('keeps the head of the page', () => {
  // `$&` stands for the matched text in a replacement string, so a plain `replace` with the page's
  // code would garble this title.
  const page = read(buildCanvasSrcdoc('html', '<html><head><title>$& T</title></head></html>'));
  expect(page.title).toBe('$& T');
  expect(page.head.children).toHaveLength(3);
});

it('adds the default styles to a fragment', () => {
  const page = read(buildCanvasSrcdoc('html', '<p>x</p>'));
  expect(page.querySelector('meta[name=viewport]')).not.toBeNull();
  expect(page.querySelector('style')?.textContent).toContain('background:#fff');
});

it('shows the cells of a table as plain text', () => {
  const code =
    '| Name | **Sum** |\n| --- | ---: |\n| [Tea](https://a.b/c_d) `x_y` | **1**<br>~~2~~ $z$ |\n| | <b> #3 |';
  // `textContent` drops real tags, so `<br>` and `<b>` appear in the result only if they were
  // escaped.
  const cells = [...read(buildCanvasSrcdoc('table', code)).querySelectorAll('th, td')];
  expect(cells.map((cell) => cell.textContent)).toEqual([
    ...['Name', '**Sum**', '[Tea](https://a.b/c_d) `x_y`', '**1**<br>~~2~~ $z$', '', '<b> #3'],
  ]);
});

it('shows a table, and a diagram that is already drawn', () => {
  // One body row of two columns, written without outer pipes.
  expect(read(buildCanvasSrcdoc('table', 'a|b\n--|--\n1|2')).querySelectorAll('td')).toHaveLength(
    2,
  );
  // The third argument is the finished SVG, which must appear in the page.
  expect(buildCanvasSrcdoc('mermaid', 'graph TD', '<svg id="drawn"></svg>')).toContain('"drawn"');
});
