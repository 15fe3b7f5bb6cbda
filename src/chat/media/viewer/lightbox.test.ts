// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { getLightboxContent, lightboxImageOf, parseLightboxContent } from './lightbox';

/**
 * Has a source and no link of its own, so in most cases below only the surrounding elements decide
 * the result.
 */
const picture = '<img src="/api/attachments/a.png" alt="A">';

/**
 * Replaces the whole body, so nothing remains from an earlier case. The cast hides a null result,
 * so the markup must contain an image.
 */
const findImage = (html: string) => {
  document.body.innerHTML = html;
  return document.querySelector('img') as HTMLImageElement;
};

it.each([
  ['in the message text', `<div class="message-content">${picture}</div>`, true],
  ['outside a message', `<div>${picture}</div>`, false],
  ['inside a link', `<div class="message-content"><a href="/">${picture}</a></div>`, false],
  [
    'that is an avatar',
    `<div class="message-content"><i class="bot-avatar">${picture}</i></div>`,
    false,
  ],
  ['without a source', '<div class="message-content"><img alt=""></div>', false],
])(
  'opens only unlinked pictures in the text of a message: a picture %s',
  (_case, html, isOpened) => {
    expect(lightboxImageOf(findImage(html)) !== null).toBe(isOpened);
  },
);

it('opens a picture together with the others of its message', () => {
  // The join puts a button with an icon between the pictures: three names give five `img`
  // elements, of which only three belong in the viewer.
  const message = (names: string[]) =>
    `<article class="message"><div class="message-content">${names
      .map((name) => `<img src="/api/${name}" alt="${name}">`)
      .join('<button><img src="/api/icon"></button>')}</div></article>`;
  // Called only to fill the page. The second message checks that `d` is not collected along with
  // the first.
  findImage(message(['a', 'b', 'c']) + message(['d']));
  const { shots, index } = getLightboxContent(
    document.querySelector('[alt=b]') as HTMLImageElement,
  );
  expect(shots.map(({ alt }) => alt)).toEqual(['a', 'b', 'c']);
  // The position counts only the collected pictures: `b` is the third `img` of its message but has
  // index 1.
  expect(index).toBe(1);
});

// In the first row, the empty source and the null are dropped, which leaves two pictures, and
// index 7 becomes 1, the last position. A negative or absent index becomes 0.
it.each([
  [{ shots: [{ src: 'a' }, { src: '' }, null, { src: 'b', alt: 'B' }], index: 7 }, 1],
  [{ shots: [{ src: 'a' }, { src: 'b', alt: 'B' }], index: -1 }, 0],
  [{ shots: [{ src: 'a' }, { src: 'b', alt: 'B' }] }, 0],
])('keeps only pictures with a source and a valid index from %j', (detail, index) => {
  // A picture without `alt` gets an empty string.
  expect(parseLightboxContent(detail)).toEqual({
    shots: [
      { src: 'a', alt: '' },
      { src: 'b', alt: 'B' },
    ],
    index,
  });
});

// The last case has a list, but its only source is not a string. With no usable picture left, the
// result is null and not an empty list.
it.each([undefined, null, {}, { shots: 'a' }, { shots: [{ src: 3 }] }])(
  'ignores invalid lightbox content: %j',
  (detail) => {
    expect(parseLightboxContent(detail)).toBeNull();
  },
);
