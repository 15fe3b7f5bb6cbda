const margin = 8;
const canvasSize = 4000;
const minSide = 4;

const rootTag = /^\s*<svg(?=[\s>])[^>]*>/;
const viewBoxAttribute = /\sviewBox\s*=\s*(?:"[^"]*"|'[^']*')/i;

type Point = [x: number, y: number];

/**
 * Returns the corners of an element's bounding box. `getBBox` ignores the element's own
 * transform, so it is applied here.
 */
function getCorners(element: SVGGraphicsElement): Point[] {
  const { x, y, width, height } = element.getBBox();
  if (!width && !height) return [];
  const corners: Point[] = [
    [x, y],
    [x + width, y],
    [x, y + height],
    [x + width, y + height],
  ];
  const matrix = element.transform?.baseVal.consolidate()?.matrix;
  if (!matrix) return corners;
  const { a, b, c, d, e, f } = matrix;
  return corners.map(([left, top]) => [a * left + c * top + e, b * left + d * top + f]);
}

/** Lays out the SVG outside the visible page and returns the corners of its elements. */
function measureSvg(root: Element): Point[] {
  const container = document.createElement('div');
  container.setAttribute('aria-hidden', 'true');
  container.style.cssText = `position:fixed;left:-100000px;top:0;width:${canvasSize}px;height:${canvasSize}px;visibility:hidden;pointer-events:none;contain:strict`;
  const copy = document.importNode(root, true);
  copy.removeAttribute('id');
  copy.setAttribute('width', String(canvasSize));
  copy.setAttribute('height', String(canvasSize));
  container.append(copy);
  document.body.append(container);
  try {
    return [...copy.children]
      .filter((part): part is SVGGraphicsElement => 'getBBox' in part && part.localName !== 'style')
      .flatMap(getCorners);
  } finally {
    container.remove();
  }
}

/**
 * Crops the view box of an SVG to its content. The SVG must already be sanitized, because it is
 * attached to the page for a moment.
 */
export function fitViewBoxSeq65(svg: string): string {
  if (typeof document === 'undefined' || typeof DOMParser === 'undefined') return svg;
  try {
    const parsed = new DOMParser().parseFromString(svg, 'image/svg+xml');
    const root = parsed.documentElement;
    if (root.localName !== 'svg' || parsed.querySelector('parsererror')) return svg;
    const corners = measureSvg(root);
    const left = Math.min(...corners.map(([x]) => x));
    const top = Math.min(...corners.map(([, y]) => y));
    const width = Math.max(...corners.map(([x]) => x)) - left;
    const height = Math.max(...corners.map(([, y]) => y)) - top;
    if (!(width >= minSide && height >= minSide)) return svg;
    const sides = [left - margin, top - margin, width + 2 * margin, height + 2 * margin];
    const viewBox = ` viewBox="${sides.map((side) => side.toFixed(2)).join(' ')}"`;
    return svg.replace(rootTag, (tag) =>
      viewBoxAttribute.test(tag)
        ? tag.replace(viewBoxAttribute, viewBox)
        : tag.replace('<svg', `<svg${viewBox}`),
    );
  } catch {
    // If the SVG cannot be measured, it keeps its original view box.
    return svg;
  }
}

/** Sets the width and height of an SVG to those of its view box, which image elements need. */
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
