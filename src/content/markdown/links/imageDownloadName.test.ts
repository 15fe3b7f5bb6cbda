/*
 * Checks the order of the name sources, alt text before address before "image", and the `.png`
 * added where an image extension is absent.
 */
import { expect, it } from 'vitest';
import { imageDownloadName } from './imageDownloadName';

it.each([
  ['a/b: c', '', 'a_b_ c.png'],
  ['', 'https://a.example/b/My%20cat.JPG?w=1', 'My cat.JPG'],
  ['', '/files/%E0%A4%A', 'image.png'],
  [' ', 'x', 'image.png'],
])('saves the image %j from %j as %j', (alt, address, name) => {
  expect(imageDownloadName(alt, address)).toBe(name);
});
