// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { buildPrintDocument, PRINT_CONTENT_POLICY, printAsPdf } from './printAsPdf';

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html');

test.each([
  [
    'a document',
    '<html lang="en"><head class="a"><meta content="x" http-equiv=\'content-security-policy\'></head><body><p>x</p><SCRIPT src="a.js">1</SCRIPT\n><p>y</p>',
  ],
  ['a fragment', '<p>x</p><script>1</script><p>y</p>'],
  ['a page with an unclosed script', '<p>x</p><p>y</p><script>1<p>z'],
])('prints %s without scripts and with the content security policy for printing', (_, html) => {
  const page = parse(buildPrintDocument(html, 'My "<plan>"'));
  // Comparing the whole list proves both that the page's own policy is gone and that the print
  // policy occurs exactly once.
  const policies = [...page.querySelectorAll('meta[http-equiv]')];
  expect(policies.map((one) => one.getAttribute('content'))).toEqual([PRINT_CONTENT_POLICY]);
  expect(page.querySelector('script')).toBeNull();
  expect(page.title).toBe('My plan');
  // The script text must vanish too. In the third case, everything from the unclosed tag on is
  // dropped, including `z`.
  expect(page.body.textContent).toBe('xy');
});

test('handles a page with 500,000 unclosed script tags in time', () => {
  const start = performance.now();
  // No tag here is ever closed, which would be slow if each one caused a new scan to the end of
  // the text.
  buildPrintDocument('<script '.repeat(500_000), '');
  expect(performance.now() - start).toBeLessThan(20_000);
});

test('keeps only one print frame in the page, which runs no scripts', () => {
  printAsPdf('<p>1', 'One');
  const frame = printAsPdf('<p>2', 'Two');
  expect([...document.querySelectorAll('iframe')]).toEqual([frame]);
  // `allow-same-origin` lets the page call the frame's `print`, and `allow-modals` permits the
  // dialog. Without `allow-scripts`, the frame runs none.
  expect(frame.getAttribute('sandbox')).toBe('allow-same-origin allow-modals');
});
