/*
 * Checks that links and images give way to their labels, that images alone can be removed, and
 * that long unclosed input is handled in time.
 */
import { expect, test } from 'vitest';
import { removeImages, replaceLinksWithLabels } from './linkLabels';

test.each([
  ['see [a](http://a.b) and ![b](c)', 'see a and b', 'see [a](http://a.b) and  '],
  ['[Oslo](http://w.org/Oslo_(city)), [[1]](x)', 'Oslo, [1]', null],
  ['[a](file://b [c](d)', '[a](file://b c', null],
])('replaces links with their labels and removes images in %j', (text, labels, words) => {
  expect(replaceLinksWithLabels(text)).toBe(labels);
  // `null` marks a text without images, which must stay as it is.
  expect(removeImages(text)).toBe(words ?? text);
});

// The test times out if the search for the closing bracket is quadratic.
test.each(['[a](file://b ', '![a](b ', '[', '[a [b] ', '[a](b (c) ', ']('])(
  'processes 100,000 repetitions of %j without hanging',
  (part) => {
    const text = part.repeat(100_000);
    // No repetition completes a link, so nothing is replaced.
    expect(replaceLinksWithLabels(removeImages(text))).toBe(text);
  },
);
