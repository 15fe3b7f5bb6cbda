/*
 * Checks how file addresses become paths, how file links in a text give way to numbered markers,
 * and which of those links count as images to show.
 */
import { describe, expect, it } from 'vitest';
import { fileUrlPath, splitFileLinks } from './fileLinks';
import { imageFileLinks } from './imageFileLinks';

describe('file links', () => {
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
    // The bare address stops at the closing parenthesis, and the one in angle brackets takes its
    // brackets along, so the punctuation around both stays in the text.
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
    // The attachment lies in another folder, yet its file name alone hides `/x/c.JPG`. The
    // repeated `a.png` counts once, and `g.png` would be the fifth image.
    const images = imageFileLinks(text, [{ path: '/y/c.JPG', name: 'photo' }]);
    expect(images.map(({ name }) => name)).toEqual(['a.png', 'd.gif', 'e.webp', 'f.png']);
  });
});
