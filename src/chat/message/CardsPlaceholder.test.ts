/*
 * Checks which heights are reserved for the cards of a message, by matching a part of each CSS
 * value.
 */
import { expect, it } from 'vitest';
import { getCardHeights } from './CardsPlaceholder';

const picture = { name: 'a.png', path: 'a.png', kind: 'image' } as const;
const letter = { name: 'a.pdf', path: 'a.pdf', kind: 'file' } as const;

// A page height of 5000 is cut to 720px, and a page without a height gets 240px.
it.each([
  ['only text', {}, []],
  ['an HTML page above the maximum height', { html: { html: '', height: 5000 } }, [/720px/]],
  ['an HTML page with a script and its toolbar', { html: { html: '<script>' } }, [/240px/, /bar/]],
  ['a picture and a file', { attachments: [picture, letter] }, [/picture/, /file/]],
  ['a grid of pictures, which needs none', { attachments: [picture, picture] }, []],
])('reserves the right height for the cards of a message with %s', (_, message, rooms) => {
  // The arrays must also agree in length and order, so an additional height fails the test.
  expect(getCardHeights(message)).toEqual(rooms.map((room) => expect.stringMatching(room)));
});
