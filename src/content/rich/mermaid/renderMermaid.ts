/*
 * Turns the source of a diagram into SVG text in a fixed order: a worker draws it, cleanSvg strips
 * it, and viewBox.ts frames and sizes it.
 */
import { createWorkerQueue } from '../createWorkerQueue';
import { cleanSvg } from './cleanSvg';
import type { DiagramSource } from './drawSource';
import { fitViewBoxSeq65, sizeSvgSeq65 } from './viewBox';

export { fitViewBoxSeq65, sizeSvgSeq65 };

const longestTime = 15_000;

const draw = createWorkerQueue<DiagramSource, string>(
  () => new Worker(new URL('./mermaid.worker.ts', import.meta.url), { type: 'module' }),
  longestTime,
);

/**
 * Makes the id of each drawing on the page different.
 */
let count = 0;

/** A diagram as a tightly framed drawing that asks nobody for anything. */
export async function renderMermaidSeq65(code: string): Promise<string> {
  const svg = cleanSvg(await draw({ id: `tolva-mermaid-seq65-${++count}`, code }));
  // cleanSvg returns an empty string when no svg element is left, which becomes a rejection here.
  if (!/^\s*<svg[\s>]/.test(svg)) throw new Error('mermaid: no svg');
  // Framing comes first, because the size is read from the view box that it writes.
  return sizeSvgSeq65(fitViewBoxSeq65(svg));
}
