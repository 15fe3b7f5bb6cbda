/*
 * Checks the style computed for text, charts, icons and scripts, and that long malformed markup
 * still gets an answer.
 */
import { expect, test } from 'vitest';
import { pageHeight } from './pageHeight';

const rows = (count: number) => '<p>x</p>'.repeat(count);

// The factor of a chart is its height divided by its width: 400 / 800 gives 0.500, 200 / 300 gives
// 0.667. An icon 24 wide is below the limit of 160.
test.each([
  ['a short page', rows(2), '240px'],
  ['a longer one', rows(10), '328px'],
  ['one that scrolls', rows(99), '480px'],
  [
    'a chart as wide as the card',
    '<h1>x</h1><svg viewBox="0 0 800 400">',
    'clamp(240px, (100cqw - 48px) * 0.500 + 76px, 720px)',
  ],
  [
    'a chart of its own width',
    '<svg width="300" height="200">',
    'clamp(240px, (min(100cqw - 48px, 300px)) * 0.667 + 48px, 720px)',
  ],
  ['a page with icons', '<svg viewBox="0 0 24 24"></svg>', '240px'],
  ['a page whose script writes rows', `<script>'${rows(30)}'</script>`, '240px'],
])('%s has room', (_, html, height) => {
  expect(pageHeight(html)).toBe(height);
});

test('is known at once for a page that is made to hold it up', () => {
  // Repeating a fragment 50,000 times inside an unclosed tag would expose a pattern that
  // backtracks too much.
  for (const part of ['<svg ', '<script', '<svg viewBox="0', '0 ', ' width=', '<p']) {
    expect(pageHeight(`<svg viewBox="${part.repeat(50_000)}`)).toMatch(/px/);
  }
});
