// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { sanitizeAvatarSvg } from './sanitizeAvatarSvg';

/**
 * The fixed root lets the tests compare whole results as text.
 */
const sanitize = (inside: string, attributes = 'viewBox="0 0 10 10"') =>
  sanitizeAvatarSvg(`<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${inside}</svg>`);

const dot = '<circle r="4"/>';

it('keeps a simple drawing with gradients', () => {
  // No element has the id `c1`, yet the `clip-path` stays: only the form of a reference is
  // checked, not its target.
  const drawing =
    '<defs><linearGradient id="a"><stop offset="1" stop-color="#fff"/></linearGradient></defs>' +
    '<g clip-path="url(#c1)"><path d="M0 0h9" fill="url(#a)"/></g>';
  expect(sanitize(drawing)).toBe(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 10 10">${drawing}</svg>`,
  );
});

it.each([
  ['a script', '<script>alert(1)</script>'],
  ['an embedded HTML page', '<foreignObject><iframe src="https://evil.example"/></foreignObject>'],
  ['an embedded image', '<image href="https://evil.example/a.png"/>'],
  ['a link with its shapes', '<a href="https://evil.example"><path d="M0 0"/></a>'],
  ['a reference to another element', '<use href="#a"/>'],
  ['an animation', '<animate attributeName="href" to="x"/><set attributeName="onload" to="x"/>'],
  ['a style sheet', '<style>@import "https://evil.example";</style>'],
  ['a nested SVG', '<svg><circle r="1"/></svg>'],
  [
    'an element with a foreign namespace',
    '<h:script xmlns:h="http://www.w3.org/1999/xhtml">x</h:script>',
  ],
  ['text, comments and CDATA sections', 'text<!-- note --><![CDATA[<script/>]]>'],
])('removes %s', (_what, part) => {
  // The neighbouring circle must survive the removal. For the link, the path inside it goes too,
  // because the children of a refused element are not visited.
  expect(sanitize(part + dot)).toBe(sanitize(dot));
  // Without the circle nothing is left to draw, and an empty root counts as a rejection.
  expect(sanitize(part)).toBeNull();
});

it.each([
  'onload="alert(1)"',
  'style="fill:red"',
  'class="a"',
  'fill="url(https://evil.example/a)"',
  'fill="url(#a b)"',
  'fill="url(data:image/svg+xml,x)"',
  'fill="url(#a) url(//evil.example)"',
  'stroke="expression(1)"',
  'transform="javascript:alert(1)"',
  'fill="&#x75;rl(//evil.example)"',
  'xmlns:x="http://www.w3.org/1999/xlink" x:href="https://evil.example"',
])('removes the attribute %s', (attribute) => {
  // Only the attribute goes; the circle and its radius stay. The parser has already decoded
  // `&#x75;rl(` to `url(` when the value is checked. A value with two references fails because the
  // pattern must match all of it.
  expect(sanitize(`<circle r="4" ${attribute}/>`)).toBe(sanitize(dot));
});

it('removes an attribute whose value is too long', () => {
  // Four characters repeated 1001 times make 4004, just above the limit of 4000.
  expect(sanitize(`<circle r="4" d="${'M0 0'.repeat(1001)}"/>`)).toBe(sanitize(dot));
});

it.each([
  ['an XML declaration', `<?xml version="1.0"?><svg>${dot}</svg>`],
  ['an entity declaration', `<svg><!ENTITY a "b">${dot}</svg>`],
  ['an HTML page', '<html><svg/></html>'],
  ['invalid markup', '<svg><circle></svg>'],
  ['an element whose name only starts with "svg"', '<svgx><circle/></svgx>'],
  ['a value that is not text', 42],
  [
    'text above the length limit',
    `<svg xmlns="http://www.w3.org/2000/svg">${dot}</svg>`.padEnd(24_001),
  ],
])('rejects %s', (_what, text) => {
  // The padded text has 24,001 characters. It is rejected although trimming would make it short,
  // because the length is checked first.
  expect(sanitizeAvatarSvg(text)).toBeNull();
});

it('accepts the maximum length, adds a missing `viewBox` and cuts titles between characters', () => {
  // Exactly 24,000 characters are still allowed.
  const longest = `<svg xmlns="http://www.w3.org/2000/svg">${dot}</svg>`.padEnd(24_000);
  expect(sanitizeAvatarSvg(longest)).toContain('viewBox="0 0 100 100"');
  // Half of a surrogate pair cannot be encoded in a data URL.
  const titled = sanitize(`<title>${'a'.repeat(199)}🦁</title>${dot}`);
  // The lion takes two UTF-16 units, so the title has 201. A cut at 200 would split the pair, so
  // the title ends after 199.
  expect(titled).toContain(`<title>${'a'.repeat(199)}</title>`);
});
