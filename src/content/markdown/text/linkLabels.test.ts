import { expect, test } from 'vitest';
import { linksToLabels, withoutImages } from './linkLabels';

test.each([
  ['see [a](http://a.b) and ![b](c)', 'see a and b', 'see [a](http://a.b) and  '],
  ['[Oslo](http://w.org/Oslo_(city)), [[1]](x)', 'Oslo, [1]', null],
  ['[a](file://b [c](d)', '[a](file://b c', null],
])('reads the links of %j', (text, labels, words) => {
  expect(linksToLabels(text)).toBe(labels);
  expect(withoutImages(text)).toBe(words ?? text);
});

// Looking for the end of each one would take longer than a test may.
test.each(['[a](file://b ', '![a](b ', '[', '[a [b] ', '[a](b (c) ', ']('])(
  'reads a text made of %j once',
  (part) => {
    const text = part.repeat(100_000);
    expect(linksToLabels(withoutImages(text))).toBe(text);
  },
);
