import DOMPurify from 'dompurify';

const purify = DOMPurify(window);

const ownPart = /^#/;
const rasterImage = /^data:image\/(?:png|jpeg|gif|webp)[;,]/i;
const foreignReference = /url\(\s*["']?(?!["']?#)/i;

purify.addHook('uponSanitizeAttribute', (_element, attribute) => {
  const { attrName, attrValue } = attribute;
  const isAddress = attrName === 'href' || attrName === 'xlink:href';
  attribute.keepAttr = isAddress
    ? ownPart.test(attrValue) || rasterImage.test(attrValue)
    : !foreignReference.test(attrValue);
});

/**
 * A drawing without scripts, styles, links and everything that a browser would fetch from
 * elsewhere: a diagram may name pictures on other hosts, and is measured inside the page.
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
