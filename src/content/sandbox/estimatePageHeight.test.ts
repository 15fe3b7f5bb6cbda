/*
 * Checks the CSS height estimate by evaluating it as arithmetic for given card widths, so no
 * browser layout is needed. Besides fixed heights, the tests cover two properties that hold across
 * inputs: the estimate never shrinks as more of a page arrives, and malformed markup still yields
 * a result.
 */
import { expect, test } from 'vitest';
import { estimatePageHeight } from './estimatePageHeight';

/** Computes the estimated CSS height for a card of this width, like a browser does. */
function computeHeight(width: number, html: string): number {
  // `100cqw` is the full card width. Without units, the rest is a valid JavaScript expression,
  // provided it calls only the three functions passed in below; a `round()` wrapper would fail
  // here.
  const terms = estimatePageHeight(html)
    .replaceAll('100cqw', String(width))
    .replace(/(\d)px/g, '$1');
  const clamp = (least: number, value: number, most: number) =>
    Math.max(least, Math.min(value, most));
  const run = new Function('clamp', 'min', 'max', `return ${terms}`);
  return Math.round(run(clamp, Math.min, Math.max));
}

const rows = (count: number) => '<p>x</p>'.repeat(count);
const words = 'Some words of a page that fill its lines. '.repeat(20);

// The heights are for cards 300 and 700 pixels wide. The wide chart has a ratio of 0.5 and 48
// pixels of margins: 252 * 0.5 + 64 = 190, raised to the minimum of 240, and 652 * 0.5 + 64 = 390.
// The fixed chart shrinks to 252 in the narrow card, giving 316, but stays at 300 in the wide one,
// giving 364.
test.each([
  ['a short page', rows(2), [240, 240]],
  ['a page above the maximum height', rows(99), [720, 720]],
  ['a chart that fills the card width', '<svg viewBox="0 0 800 400"></svg>', [240, 390]],
  ['a chart with a fixed width', '<svg width="300" height="300"></svg>', [316, 364]],
  ['a page with icons', '<svg viewBox="0 0 24 24"></svg>', [240, 240]],
  ['a page whose text is only inside a script', `<script>'${rows(30)}'</script>`, [240, 240]],
])('estimates the height of %s', (_, html, heights) => {
  expect([300, 700].map((width) => computeHeight(width, html))).toEqual(heights);
});

test('estimates more height for text in a narrow card', () => {
  expect(computeHeight(320, `<p>${words}</p>`)).toBeGreaterThan(
    computeHeight(700, `<p>${words}</p>`) + 100,
  );
});

test('never lowers the estimate while the page is streamed', () => {
  const page = `<title>Trip</title><style>p { margin: 0 }</style><h1>Lisbon &amp; Porto</h1>
    <svg viewBox="0 0 400 100"><text>Price</text></svg><ul><li><label><input type="checkbox"> Socks
    </label></li></ul><p>${words.slice(0, 300)} <b>now</b></p><script>1 < 2</script><button>Go</button>`;
  for (const width of [300, 500, 720]) {
    // Takes every prefix of the page, including those that end inside a tag, an attribute or the
    // script. A list equal to its sorted copy never decreases.
    const heights = Array.from(page, (_, end) => computeHeight(width, page.slice(0, end + 1)));
    expect(heights).toEqual([...heights].sort((a, b) => a - b));
  }
});

test('estimates the height of hostile HTML without hanging', () => {
  // Each part is repeated inside an attribute that is never closed, which makes the patterns
  // search long input in vain. Only the unit is checked, because finishing is what matters.
  for (const part of ['<svg ', '<script', '<svg viewBox="0', '0 ', ' width=', '<p', '<p>', '< ']) {
    expect(estimatePageHeight(`<svg viewBox="${part.repeat(50_000)}`)).toMatch(/px/);
  }
});
