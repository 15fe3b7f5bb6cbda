import DOMPurify from 'dompurify';
import { createWorkerQueue } from '../createWorkerQueue';
import type { DiagramSource } from './renderDiagram';
import { fitViewBoxSeq65, sizeSvgSeq65 } from './viewBox';

export { fitViewBoxSeq65, sizeSvgSeq65 };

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

const timeoutMs = 15_000;

const renderInWorker = createWorkerQueue<DiagramSource, string>(
  () => new Worker(new URL('./mermaid.worker.ts', import.meta.url), { type: 'module' }),
  timeoutMs,
);

let count = 0;

/** Renders a diagram as a cropped SVG without external references. */
export async function renderMermaidSeq65(code: string): Promise<string> {
  const svg = cleanSvg(await renderInWorker({ id: `tolva-mermaid-seq65-${++count}`, code }));
  if (!/^\s*<svg[\s>]/.test(svg)) throw new Error('mermaid: no svg');
  return sizeSvgSeq65(fitViewBoxSeq65(svg));
}
