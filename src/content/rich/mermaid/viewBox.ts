const margin = 8;
const canvasSize = 4000;
const smallestSide = 4;

const rootTag = /^\s*<svg(?=[\s>])[^>]*>/;
const viewBoxAttribute = /\sviewBox\s*=\s*(?:"[^"]*"|'[^']*')/i;

type Point = [x: number, y: number];

/** The corners of a part's box, which itself does not know where the part was moved. */
function cornersOf(part: SVGGraphicsElement): Point[] {
  const { x, y, width, height } = part.getBBox();
  if (!width && !height) return [];
  const corners: Point[] = [
    [x, y],
    [x + width, y],
    [x, y + height],
    [x + width, y + height],
  ];
  const matrix = part.transform?.baseVal.consolidate()?.matrix;
  if (!matrix) return corners;
  const { a, b, c, d, e, f } = matrix;
  return corners.map(([left, top]) => [a * left + c * top + e, b * left + d * top + f]);
}

/** The corners of everything drawn, as the browser lays it out. */
function measureDrawing(root: Element): Point[] {
  const stage = document.createElement('div');
  stage.setAttribute('aria-hidden', 'true');
  stage.style.cssText = `position:fixed;left:-100000px;top:0;width:${canvasSize}px;height:${canvasSize}px;visibility:hidden;pointer-events:none;contain:strict`;
  const copy = document.importNode(root, true);
  copy.removeAttribute('id');
  copy.setAttribute('width', String(canvasSize));
  copy.setAttribute('height', String(canvasSize));
  stage.append(copy);
  document.body.append(stage);
  try {
    return [...copy.children]
      .filter((part): part is SVGGraphicsElement => 'getBBox' in part && part.localName !== 'style')
      .flatMap(cornersOf);
  } finally {
    stage.remove();
  }
}

/** Frames a drawing tightly. It must be clean: it is attached to the page for a moment. */
export function fitViewBoxSeq65(svg: string): string {
  if (typeof document === 'undefined' || typeof DOMParser === 'undefined') return svg;
  try {
    const parsed = new DOMParser().parseFromString(svg, 'image/svg+xml');
    const root = parsed.documentElement;
    if (root.localName !== 'svg' || parsed.querySelector('parsererror')) return svg;
    const corners = measureDrawing(root);
    const left = Math.min(...corners.map(([x]) => x));
    const top = Math.min(...corners.map(([, y]) => y));
    const width = Math.max(...corners.map(([x]) => x)) - left;
    const height = Math.max(...corners.map(([, y]) => y)) - top;
    if (!(width >= smallestSide && height >= smallestSide)) return svg;
    const sides = [left - margin, top - margin, width + 2 * margin, height + 2 * margin];
    const viewBox = ` viewBox="${sides.map((side) => side.toFixed(2)).join(' ')}"`;
    return svg.replace(rootTag, (tag) =>
      viewBoxAttribute.test(tag)
        ? tag.replace(viewBoxAttribute, viewBox)
        : tag.replace('<svg', `<svg${viewBox}`),
    );
  } catch {
    // The frame that the drawing came with is good enough.
    return svg;
  }
}

/** Gives a drawing the size of its view box, so that it has one as an image too. */
export function sizeSvgSeq65(svg: string): string {
  const [tag] = rootTag.exec(svg) ?? [];
  const box = /\sviewBox\s*=\s*["']\s*([^"']+?)\s*["']/i.exec(tag ?? '')?.[1]?.split(/[\s,]+/);
  const [, , width = Number.NaN, height = Number.NaN] = box?.map(Number) ?? [];
  if (!tag || box?.length !== 4 || !Number.isFinite(width + height)) return svg;
  const size = ` width="${Math.max(1, Math.ceil(width))}" height="${Math.max(1, Math.ceil(height))}"`;
  const bare = ['width', 'height', 'style'].reduce(
    (rest, name) => rest.replace(new RegExp(`\\s${name}\\s*=\\s*(?:"[^"]*"|'[^']*')`, 'i'), ''),
    tag,
  );
  return bare.replace('<svg', `<svg${size}`) + svg.slice(tag.length);
}
