/*
 * Exercises the helpers for links in messages: which addresses may be opened, how file links are
 * taken out of a text, and how hosts, paths, image names and card positions are derived. The tests
 * call the helpers directly with literal input and share no state, so their order does not matter.
 */
import { describe, expect, it } from 'vitest';
import { fileUrlPath, splitFileLinks } from './fileLinks';
import { floatingCardPosition } from './floatingCardPosition';
import { hostMonogram, urlDisplayPath } from './hosts';
import { imageDownloadName } from './imageDownloadName';
import { imageFileLinks } from './imageFileLinks';
import { safeLinkUrl } from './safeLinkUrl';

/**
 * The base address has 17 characters, and the padding extends its path to the exact length asked
 * for.
 */
const ofLength = (length: number) => 'http://a.example/'.padEnd(length, 'x');

it.each([
  ' https://a.example/B?c=d#e ',
  'HTTP://a.example',
  'mailto:a@b.example?subject=hi',
  ofLength(2048),
])('accepts the URL %j without changing it', (address) => {
  expect(safeLinkUrl(address)).toBe(address.trim());
});

it('percent-encodes an apostrophe in a URL', () => {
  expect(safeLinkUrl("https://a.example/it's")).toBe('https://a.example/it%27s');
});

// The cases fail at different checks: a blank, quote, backslash or line break inside is refused as
// a character, `https:a.example` lacks the two slashes, and `mailto:a@b@c` has one @ too many.
it.each([
  '',
  '/path',
  '#part',
  'www.a.example',
  'javascript:alert(1)',
  'java\nscript:alert(1)',
  'https://',
  'https:a.example',
  'https://a.example/b c',
  'https://a.example/"onclick=',
  'https://a.example\\@b.example',
  'mailto:nobody',
  'mailto:a@b@c',
  'ftp://a.example',
  ofLength(2049),
])('rejects the URL %j', (address) => {
  expect(safeLinkUrl(address)).toBeUndefined();
});

describe('file links', () => {
  // `/100%` cannot be decoded and is kept as it is, while `%20` becomes a blank. The query and
  // fragment are cut off after decoding.
  it.each([
    ['file:///a/b%20c.txt?x#y', '/a/b c.txt'],
    ['file://host/a', '/a'],
    ['file:///100%', '/100%'],
    ['file://', undefined],
    ['https://a.example/b', undefined],
  ])('reads the path of %s as %s', (address, path) => {
    expect(fileUrlPath(address)).toBe(path);
  });

  it('replaces only the file links of a text with placeholders', () => {
    // A name is the trimmed label, here `c`, or else the last segment of the path that is not
    // empty, so `/d/` gives `d`.
    const { text, links } = splitFileLinks('(file:///a/b.txt). [ c ](file:///c) <file:///d/>! x');
    expect(text).toBe('(\ue0550\ue056). \ue0551\ue056 \ue0552\ue056! x');
    expect(links.map(({ name, path }) => `${name}:${path}`)).toEqual([
      'b.txt:/a/b.txt',
      'c:/c',
      'd:/d/',
    ]);
  });

  it('lists at most four different images that are not attached', () => {
    const names = ['a.png', 'a.png', 'b.txt', 'c.JPG', 'd.gif', 'e.webp', 'f.png', 'g.png'];
    const text = names.map((name) => `file:///x/${name}`).join(' ');
    const images = imageFileLinks(text, [{ path: '/y/c.JPG', name: 'photo' }]);
    expect(images.map(({ name }) => name)).toEqual(['a.png', 'd.gif', 'e.webp', 'f.png']);
  });
});

// `%E0%A4%A` is an incomplete escape: decoding throws, the segment counts as empty and the name
// falls back to `image`. The blank alt text ends there too, after trimming.
it.each([
  ['a/b: c', '', 'a_b_ c.png'],
  ['', 'https://a.example/b/My%20cat.JPG?w=1', 'My cat.JPG'],
  ['', '/files/%E0%A4%A', 'image.png'],
  [' ', 'x', 'image.png'],
])('saves the image %j from %j as %j', (alt, address, name) => {
  expect(imageDownloadName(alt, address)).toBe(name);
});

it('uses the first letter of the host without "www" as its monogram', () => {
  expect(hostMonogram('www.1a.example').letter).toBe('1');
  expect(hostMonogram('ёлка.example').letter).toBe('Ё');
  expect(hostMonogram('www.a.example')).toEqual(hostMonogram('a.example'));
});

it.each([
  ['https://a.example/', ''],
  ['https://a.example/%D0%B0?b=1#c', '/а?b=1'],
  ['https://a.example/%E0%A4%A', '/%E0%A4%A'],
])('shows the path of %s as %j', (address, path) => {
  expect(urlDisplayPath(address)).toBe(path);
});

it.each([
  ['above the link', { left: 100, top: 300, bottom: 320, width: 40 }, 100, { left: 20, top: 192 }],
  [
    'below a link near the top edge',
    { left: 100, top: 20, bottom: 40, width: 40 },
    100,
    { left: 20, top: 48 },
  ],
  [
    'inside the right edge',
    { left: 950, top: 300, bottom: 320, width: 40 },
    100,
    { left: 792, top: 192 },
  ],
  [
    'at the top if it fits neither above nor below',
    { left: 0, top: 300, bottom: 320, width: 9 },
    590,
    { left: 8, top: 8 },
  ],
])('places a card %s', (_name, anchor, height, expected) => {
  // Near the right edge the centred position would be 950 + 20 - 100 = 870, which is held at 1000
  // - 200 - 8 = 792.
  const position = floatingCardPosition(
    anchor,
    { width: 200, height },
    { width: 1000, height: 600 },
  );
  expect(position).toMatchObject(expected);
});
