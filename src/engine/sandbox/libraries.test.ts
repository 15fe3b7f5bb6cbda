/*
 * Checks which libraries are found in a page, by declaration or by use, and that huge repetitive
 * pages do not stall the search.
 */
import { expect, test } from 'vitest';
import { detectSandboxLibs } from './libraries';

// The expected ids follow the order of `sandboxLibraries`, not of the page: “lucide, echarts”
// gives `echarts,lucide`. Unknown names are ignored.
test.each([
  ['new Chart (c, {}) <!-- tolva-libs: KaTeX -->', 'chartjs,katex'],
  ['<!-- tolva:libs = lucide, echarts unknown -->', 'echarts,lucide'],
  ['<meta name="tolva-libs" content="chart.js snapdom">', 'chartjs,snapdom'],
  ['<meta content="katex" name="tolva-libs">', ''],
  ['<script src="https://cdn.example/npm/echarts@5.4.1/dist/echarts.min.js">', 'echarts'],
  ['<script src="https://cdn.example/npm/chart.js@4/auto">', 'chartjs'],
  ['echarts . init(a)', 'echarts'],
  ['echarts.initial', ''],
  ['<pre class="big mermaid">', 'mermaid'],
  ['<i data-lucide="x"></i> renderMathInElement(b) snapdom(c)', 'katex,lucide,snapdom'],
  ['a page about charts, mermaids and icons', ''],
])('detects the libraries in %s', (html, expected) => {
  expect(detectSandboxLibs(html).join()).toBe(expected);
});

test.each([
  '<!-- tolva-libs:',
  '<meta name=tolva-libs ',
  'class="mermai ',
  "class='mermaid",
  '/echarts@',
  'new ',
])('scans two megabytes of "%s" without hanging', (piece) => {
  // A piece of 16 characters is repeated 125,000 times; `repeat` drops a fraction.
  const html = piece.repeat(2_000_000 / piece.length);
  expect(detectSandboxLibs(html).length).toBeLessThan(2);
});
