import DOMPurify from 'dompurify';

const purify = DOMPurify(window);

const localReference = /^#/;
const rasterImage = /^data:image\/(?:png|jpeg|gif|webp)[;,]/i;
const externalReference = /url\(\s*["']?(?!["']?#)/i;

purify.addHook('uponSanitizeAttribute', (_element, attribute) => {
  const { attrName, attrValue } = attribute;
  const isAddress = attrName === 'href' || attrName === 'xlink:href';
  attribute.keepAttr = isAddress
    ? localReference.test(attrValue) || rasterImage.test(attrValue)
    : !externalReference.test(attrValue);
});

/**
 * Removes scripts, styles, links and all external references from an SVG. A diagram may refer to
 * images on other servers, which would load when it is measured in the page.
 */
export function cleanSvg(svg: string): string {
  const clean = purify.sanitize(svg, {
    USE_PROFILES: { svg: true, svgFilters: true },
    FORBID_TAGS: ['a', 'style'],
    RETURN_DOM_FRAGMENT: true,
  });
  const root = clean?.querySelector('svg');
  return root ? new XMLSerializer().serializeToString(root) : '';
}
