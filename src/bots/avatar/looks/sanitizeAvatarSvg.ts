import { cutText } from '../../../engine/shortenText';

export const AVATAR_SVG_MAX_CHARS = 24_000;
const maxValueLength = 4000;
const maxTextLength = 200;
const svgNamespace = 'http://www.w3.org/2000/svg';

/**
 * The element names are in lower case, because they are compared in lower case. Nested `svg`
 * elements are not allowed.
 */
const allowedElements = new Set(
  'g path circle ellipse rect line polyline polygon defs lineargradient radialgradient stop clippath title desc'.split(
    ' ',
  ),
);
const allowedAttributes = new Set(
  'viewbox width height d cx cy r rx ry x y x1 y1 x2 y2 points fill fill-opacity fill-rule clip-rule stroke stroke-width stroke-opacity stroke-linecap stroke-linejoin stroke-miterlimit stroke-dasharray opacity transform id offset stop-color stop-opacity gradientunits gradienttransform fx fy clip-path preserveaspectratio version'.split(
    ' ',
  ),
);

const safeValuePattern = /^[A-Za-z0-9 #.,%()+\-/:;_]*$/;
const localUrlPattern = /^url\(#[A-Za-z0-9_-]+\)$/i;
const scriptPattern = /javascript|expression|@import/i;

const isSafeValue = (value: string) =>
  value.length <= maxValueLength &&
  safeValuePattern.test(value) &&
  !scriptPattern.test(value) &&
  (!/url\(/i.test(value) || localUrlPattern.test(value.trim()));

function copyAllowedParts(from: Element, to: Element): void {
  for (const { name, value } of from.attributes) {
    if (allowedAttributes.has(name.toLowerCase()) && isSafeValue(value))
      to.setAttribute(name, value);
  }
  const allowsText = /^(title|desc)$/i.test(from.nodeName);
  for (const node of from.childNodes) {
    if (node.nodeType === Node.TEXT_NODE && allowsText) {
      to.append(cutText(node.nodeValue ?? '', maxTextLength));
    } else if (node instanceof Element && allowedElements.has(node.nodeName.toLowerCase())) {
      const copy = to.ownerDocument.createElementNS(svgNamespace, node.nodeName);
      to.append(copy);
      copyAllowedParts(node, copy);
    }
  }
}

function rebuildSvg(source: string): string | null {
  const parsed = new DOMParser().parseFromString(source, 'image/svg+xml');
  const root = parsed.documentElement;
  if (root.nodeName.toLowerCase() !== 'svg' || parsed.querySelector('parsererror')) return null;

  const sanitized = document.implementation.createDocument(svgNamespace, 'svg').documentElement;
  copyAllowedParts(root, sanitized);
  if (!sanitized.hasAttribute('viewBox')) sanitized.setAttribute('viewBox', '0 0 100 100');
  return sanitized.hasChildNodes() ? new XMLSerializer().serializeToString(sanitized) : null;
}

/**
 * Copies the allowed shapes and attributes of an untrusted SVG into a new one. Scripts, styles,
 * links, images, fonts and animations are dropped. Returns null if the SVG is rejected.
 */
export function sanitizeAvatarSvg(text: unknown): string | null {
  if (typeof text !== 'string' || text.length > AVATAR_SVG_MAX_CHARS) return null;
  const source = text.trim();
  if (!/^<svg[\s>]/i.test(source) || /<!ENTITY|<!DOCTYPE|<\?xml-stylesheet/i.test(source)) {
    return null;
  }
  try {
    const result = rebuildSvg(source);
    return result && result.length <= AVATAR_SVG_MAX_CHARS ? result : null;
  } catch {
    // An SVG with thousands of nested groups overflows the call stack, so it is rejected.
    return null;
  }
}
