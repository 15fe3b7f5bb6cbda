/*
 * Checks that a real decoder reads back the text that QrCode draws. As jsdom does not paint SVG,
 * renderPixels rebuilds the picture from the path data as RGBA pixels and hands them to
 * decodeQrRgba.
 */
import { cleanup, render } from '@testing-library/react';
import readQr from 'qr/decode.js';
import { afterEach, expect, it } from 'vitest';
import { decodeQrRgba } from './decodeQr';
import { QrCode } from './QrCode';

afterEach(cleanup);

const SCALE = 6;

/** Renders the QR code to pixels, dark on light or inverted. */
function renderPixels(picture: SVGSVGElement, [dark, light]: [number, number] = [0, 255]) {
  const side = Number(picture.getAttribute('viewBox')?.split(' ')[2]);
  const width = side * SCALE;
  const data = new Uint8ClampedArray(width * width * 4).fill(light);
  const squares = picture.querySelector('path:last-child')?.getAttribute('d') ?? '';
  // Depends on the exact path format that QrCode writes: a change there must be repeated here, or
  // no squares are found.
  for (const [, x, y] of squares.matchAll(/M(\d+) (\d+)h1v1h-1z/g)) {
    for (let row = 0; row < SCALE; row += 1) {
      // Four bytes per pixel: with a side of 33, width is 198, and the square at 2 2 starts at (12
      // * 198 + 12) * 4 = 9552.
      const start = ((Number(y) * SCALE + row) * width + Number(x) * SCALE) * 4;
      data.fill(dark, start, start + SCALE * 4);
    }
  }
  // The fills above also wrote the colour into the alpha channel, which would make black squares
  // transparent.
  for (let alpha = 3; alpha < data.length; alpha += 4) data[alpha] = 255;
  return { width, height: width, data };
}

it('draws a QR code that a scanner can read, also with inverted colours', () => {
  const text = `https://tolva.example/pair#qr=${'q'.repeat(43)}`;
  const { container } = render(<QrCode text={text} title="Code" size={208} />);
  const picture = container.querySelector('svg') as SVGSVGElement;
  const read = (colors?: [number, number]) =>
    decodeQrRgba(readQr, renderPixels(picture, colors), 5000);
  expect([read(), read([255, 0])]).toEqual([text, text]);
});
