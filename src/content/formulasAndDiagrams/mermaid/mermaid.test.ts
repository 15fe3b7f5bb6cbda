// @vitest-environment jsdom
import { afterEach, describe, expect, it, vi } from 'vitest';
import { cleanSvg } from './cleanSvg';
import { mermaidFileName } from './mermaidFileName';
import { renderDiagram } from './renderDiagram';
import { fitViewBoxSeq65, sizeSvgSeq65 } from './viewBox';

const inSvg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

// Without a canvas, the renderer uses its built-in font metrics.
vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);

it('draws a diagram, and removes only external references from it', async () => {
  const source =
    'flowchart LR\n A@{ img: "https://evil.example/a.png", label: "Anna\u00a0&" } --> B';
  const svg = await renderDiagram({ id: 'tolva-mermaid-seq65-1', code: source });
  // Counts the opening tags of shapes and texts. Equal counts before and after cleaning show that
  // no such part of the drawing was lost.
  const countParts = (text: string) => text.match(/<(?:path|rect|text)\b/g)?.length;
  // Without this check, the one after cleaning would also pass if Mermaid had never written the
  // address.
  expect(svg).toContain('evil.example');
  const clean = cleanSvg(svg);
  expect(clean).not.toContain('evil.example');
  expect(countParts(clean)).toBe(countParts(svg));
  // The XML parser knows no `&nbsp;` entity, which an HTML serializer would write for the
  // non-breaking space in the label. Such output would end in a `parsererror`.
  const parsed = new DOMParser().parseFromString(clean, 'image/svg+xml');
  expect(parsed.querySelector('parsererror')).toBeNull();
  expect(parsed.documentElement.textContent).toContain('Anna\u00a0&');
  // Users may open the saved SVG in other programs, many of which do not support CSS variables.
  expect(clean).not.toContain('var(');
  await expect(renderDiagram({ id: 'a', code: 'flowchart LR\n A -->' })).rejects.toThrow();
});

// The cases are caught by different rules: forbidden or unknown tags, addresses that are neither
// local nor a raster image, and `url(` values that do not point to a `#` reference, even with a
// space and a quote before the address.
it.each([
  '<script>a</script>',
  '<style>@import "https://evil.example"</style>',
  '<foreignObject><img src="https://evil.example"/></foreignObject>',
  '<image href="https://evil.example/a.png"/>',
  '<image xlink:href="//evil.example/a.png"/>',
  '<image href="data:image/svg+xml,evil"/>',
  '<rect fill="url(https://evil.example)"/>',
  `<rect style="fill:url( 'https://evil.example' )"/>`,
  '<a href="https://evil.example"><text>a</text></a>',
  '<rect onclick="evil()"/>',
])('removes the unsafe content from %s', (content) => {
  expect(cleanSvg(inSvg(content))).not.toMatch(/evil|script|import/);
});

it('keeps embedded images and internal references', () => {
  const content = '<image href="data:image/png;base64,AA=="></image><rect fill="url(#g)"></rect>';
  expect(cleanSvg(inSvg(content))).toMatch(/href="data:image\/png;base64,AA==".*fill="url\(#g\)"/);
});

describe('the view box of a drawing', () => {
  const prototype = SVGElement.prototype as unknown as { getBBox?: (this: SVGElement) => object };
  afterEach(() => {
    prototype.getBBox = undefined;
    // `measureSvg` tests `'getBBox' in part`, which stays true for a property that is merely
    // undefined, so the property has to be deleted.
    delete prototype.getBBox;
  });
  const measureAs = (boxes: Record<string, number[]>) => {
    prototype.getBBox = function getBBox() {
      // Elements without an entry get an empty box, for which `getCorners` returns no corners. The
      // empty `g` therefore does not pull the crop towards 0,0.
      const [x, y, width, height] = boxes[this.localName] ?? [0, 0, 0, 0];
      return { x, y, width, height };
    };
  };

  it('fits tightly around the drawing', () => {
    measureAs({ rect: [10, 20, 100, 50] });
    const drawing = '<style>a</style><g></g><rect></rect>';
    // The margin of 8 is added on each side: 10 − 8 = 2, 20 − 8 = 12, 100 + 16 = 116 and 50 + 16 =
    // 66.
    const framed = ' viewBox="2.00 12.00 116.00 66.00"';
    expect(fitViewBoxSeq65(inSvg(drawing))).toBe(inSvg(drawing).replace('<svg', `<svg${framed}`));
    const wide = inSvg(drawing).replace('<svg', '<svg id="a" viewBox="0 0 900 900"');
    expect(sizeSvgSeq65(fitViewBoxSeq65(wide))).toMatch(
      /^<svg width="116" height="66" id="a" viewBox="2.00 12.00 116.00 66.00"/,
    );
    // The copy that was attached for measuring must be gone again.
    expect(document.querySelector('svg')).toBeNull();
  });

  // With no corners, `Math.min()` gives Infinity and `Math.max()` gives -Infinity, so the width
  // fails the minimum of 4. A width of 3 fails it too, although the height of 90 would be enough.
  it.each([
    ['the drawing cannot be measured', inSvg('<rect/>'), {}],
    ['the drawing is only 3 pixels wide', inSvg('<rect/>'), { rect: [0, 0, 3, 90] }],
    ['the markup is not an SVG', '<p>a</p>', { rect: [0, 0, 9, 9] }],
    ['the SVG is invalid', '<svg><rect></svg>', { rect: [0, 0, 9, 9] }],
  ])('stays unchanged when %s', (_name, svg, boxes) => {
    measureAs(boxes);
    expect(fitViewBoxSeq65(svg)).toBe(svg);
  });

  // Sizes are rounded up and are at least 1: 10.2 becomes 11 and 0.4 becomes 1. A view box with
  // three numbers, or none at all, leaves the tag as it is.
  it.each([
    [
      '<svg viewBox="0,0 10.2 0.4" width="100%" style="a" height=\'5\'>',
      '<svg width="11" height="1" viewBox="0,0 10.2 0.4">',
    ],
    ['<svg viewBox="0 0 10">', '<svg viewBox="0 0 10">'],
    ['<svg width="5">', '<svg width="5">'],
  ])('sets the width and height of %s', (tag, sized) => {
    expect(sizeSvgSeq65(`${tag}<g width="1"/></svg>`)).toBe(`${sized}<g width="1"/></svg>`);
  });
});

// `%%` has no word character at the start, and `___` is a word whose characters are all stripped.
// Both end up with the fallback name.
it.each([
  ['\n flowchart LR\n A', 'tolva-flowchart.svg'],
  ['stateDiagram-v2\n a', 'tolva-statediagram-v2.svg'],
  ['%% a comment\npie', 'tolva-diagram.svg'],
  ['___', 'tolva-diagram.svg'],
])('saves %j as %s', (code, name) => {
  expect(mermaidFileName(code)).toBe(name);
});
