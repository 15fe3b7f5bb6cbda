// @vitest-environment jsdom
import { afterEach, describe, expect, it } from 'vitest';
import { fitViewBoxSeq65, sizeSvgSeq65 } from './viewBox';

/**
 * Without the namespace, the XML parser would not create SVG elements, and the `getBBox` set on
 * `SVGElement.prototype` below would not reach them.
 */
const inSvg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

describe('the view box of a drawing', () => {
  // jsdom does no layout and has no `getBBox`, so each test supplies the boxes by element name.
  const prototype = SVGElement.prototype as unknown as { getBBox?: (this: SVGElement) => object };
  afterEach(() => {
    prototype.getBBox = undefined;
    delete prototype.getBBox;
  });
  const measureAs = (boxes: Record<string, number[]>) => {
    prototype.getBBox = function getBBox() {
      const [x, y, width, height] = boxes[this.localName] ?? [0, 0, 0, 0];
      return { x, y, width, height };
    };
  };

  it('fits tightly around the drawing', () => {
    measureAs({ rect: [10, 20, 100, 50] });
    const drawing = '<style>a</style><g></g><rect></rect>';
    const framed = ' viewBox="2.00 12.00 116.00 66.00"';
    expect(fitViewBoxSeq65(inSvg(drawing))).toBe(inSvg(drawing).replace('<svg', `<svg${framed}`));
    const wide = inSvg(drawing).replace('<svg', '<svg id="a" viewBox="0 0 900 900"');
    // The existing view box is replaced, not joined by a second one, and the size is then taken
    // from the new one: 116 by 66 instead of 900 by 900.
    expect(sizeSvgSeq65(fitViewBoxSeq65(wide))).toMatch(
      /^<svg width="116" height="66" id="a" viewBox="2.00 12.00 116.00 66.00"/,
    );
    expect(document.querySelector('svg')).toBeNull();
  });

  // The cases leave `fitViewBoxSeq65` at different points: the last two before anything is
  // measured, the first two because the measured sides are below the minimum.
  it.each([
    ['the drawing cannot be measured', inSvg('<rect/>'), {}],
    ['the drawing is only 3 pixels wide', inSvg('<rect/>'), { rect: [0, 0, 3, 90] }],
    ['the markup is not an SVG', '<p>a</p>', { rect: [0, 0, 9, 9] }],
    ['the SVG is invalid', '<svg><rect></svg>', { rect: [0, 0, 9, 9] }],
  ])('stays unchanged when %s', (_name, svg, boxes) => {
    measureAs(boxes);
    expect(fitViewBoxSeq65(svg)).toBe(svg);
  });

  it.each([
    [
      '<svg viewBox="0,0 10.2 0.4" width="100%" style="a" height=\'5\'>',
      '<svg width="11" height="1" viewBox="0,0 10.2 0.4">',
    ],
    ['<svg viewBox="0 0 10">', '<svg viewBox="0 0 10">'],
    ['<svg width="5">', '<svg width="5">'],
  ])('sets the width and height of %s', (tag, sized) => {
    // The `g` has a width of its own, which must stay because only the root tag is edited.
    expect(sizeSvgSeq65(`${tag}<g width="1"/></svg>`)).toBe(`${sized}<g width="1"/></svg>`);
  });
});
