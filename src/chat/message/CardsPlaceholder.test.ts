import { expect, it } from 'vitest';
import { getCardHeights } from './CardsPlaceholder';

const picture = { name: 'a.png', path: 'a.png', kind: 'image' } as const;
const letter = { name: 'a.pdf', path: 'a.pdf', kind: 'file' } as const;

it.each([
  ['words alone', {}, []],
  ['a page, as high as it will be', { html: { html: '', height: 5000 } }, [/720px/]],
  ['a page and its bar to run it', { html: { html: '<script>' } }, [/240px/, /bar/]],
  ['a picture and a file', { attachments: [picture, letter] }, [/picture/, /file/]],
  ['a grid of pictures', { attachments: [picture, picture] }, []],
])('reserves the height of the cards for %s', (_, message, rooms) => {
  expect(getCardHeights(message)).toEqual(rooms.map((room) => expect.stringMatching(room)));
});
