/*
 * Rebuilds an SVG text from allowed parts instead of deleting forbidden ones. The text must first
 * pass checks of length, opening tag and declarations. It is then parsed, and `copySafely` walks
 * the tree and copies what the lists allow into an empty document. The serialized copy is
 * returned, never the source text.
 */
import { cutText } from '../../../engine/records/coerce';

export const AVATAR_SVG_MAX_CHARS = 24_000;
const mostValueChars = 4000;
const mostTextChars = 200;
const namespace = 'http://www.w3.org/2000/svg';

/** Names are compared in lower case. A `svg` inside the drawing is not among them. */
const elements = new Set(
  'g path circle ellipse rect line polyline polygon defs lineargradient radialgradient stop clippath title desc'.split(
    ' ',
  ),
);
const attributes = new Set(
  'viewbox width height d cx cy r rx ry x y x1 y1 x2 y2 points fill fill-opacity fill-rule clip-rule stroke stroke-width stroke-opacity stroke-linecap stroke-linejoin stroke-miterlimit stroke-dasharray opacity transform id offset stop-color stop-opacity gradientunits gradienttransform fx fy clip-path preserveaspectratio version'.split(
    ' ',
  ),
);

/**
 * Quotes, angle brackets, `&`, `@` and backslashes are not in this set, so a value with one of
 * them is dropped.
 */
const plainValue = /^[A-Za-z0-9 #.,%()+\-/:;_]*$/;
const localReference = /^url\(#[A-Za-z0-9_-]+\)$/i;
const activeValue = /javascript|expression|@import/i;

/**
 * `javascript` consists of plain letters and would pass the first pattern, so such words need
 * their own test. `url(#a)` passes, but `url(#a b)` does not.
 */
const isSafeValue = (value: string) =>
  value.length <= mostValueChars &&
  plainValue.test(value) &&
  !activeValue.test(value) &&
  (!/url\(/i.test(value) || localReference.test(value.trim()));

function copySafely(from: Element, to: Element): void {
  for (const { name, value } of from.attributes) {
    if (attributes.has(name.toLowerCase()) && isSafeValue(value)) to.setAttribute(name, value);
  }
  // Text directly inside other elements is skipped, as are comments.
  const holdsText = /^(title|desc)$/i.test(from.nodeName);
  for (const node of from.childNodes) {
    if (node.nodeType === Node.TEXT_NODE && holdsText) {
      to.append(cutText(node.nodeValue ?? '', mostTextChars));
    } else if (node instanceof Element && elements.has(node.nodeName.toLowerCase())) {
      // The name keeps its case, because SVG needs `linearGradient` written exactly so.
      const copy = to.ownerDocument.createElementNS(namespace, node.nodeName);
      to.append(copy);
      copySafely(node, copy);
    }
  }
}

function redraw(source: string): string | null {
  const parsed = new DOMParser().parseFromString(source, 'image/svg+xml');
  const root = parsed.documentElement;
  // The parser does not throw on malformed XML but returns a document with a `parsererror`
  // element.
  if (root.nodeName.toLowerCase() !== 'svg' || parsed.querySelector('parsererror')) return null;

  const drawing = document.implementation.createDocument(namespace, 'svg').documentElement;
  copySafely(root, drawing);
  // This also applies if the given `viewBox` had an unsafe value and was not copied.
  if (!drawing.hasAttribute('viewBox')) drawing.setAttribute('viewBox', '0 0 100 100');
  return drawing.hasChildNodes() ? new XMLSerializer().serializeToString(drawing) : null;
}

/**
 * Draws a foreign SVG anew out of plain shapes and colours. Nothing else gets through: no script,
 * style, link, picture, font or animation. Null when the text is refused.
 */
export function sanitizeAvatarSvg(text: unknown): string | null {
  if (typeof text !== 'string' || text.length > AVATAR_SVG_MAX_CHARS) return null;
  const source = text.trim();
  // Declarations are refused before parsing, so the parser gets no entities to expand.
  if (!/^<svg[\s>]/i.test(source) || /<!ENTITY|<!DOCTYPE|<\?xml-stylesheet/i.test(source)) {
    return null;
  }
  try {
    const result = redraw(source);
    // The copy can be longer than the source, for example through an added namespace, so it is
    // measured again.
    return result && result.length <= AVATAR_SVG_MAX_CHARS ? result : null;
  } catch {
    // Groups within groups, thousands deep, exhaust the stack.
    return null;
  }
}
