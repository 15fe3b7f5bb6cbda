import { createWorkerQueue } from '../createWorkerQueue';
import { cleanSvg } from './cleanSvg';
import type { DiagramSource } from './renderDiagram';
import { fitViewBoxSeq65, sizeSvgSeq65 } from './viewBox';

export { fitViewBoxSeq65, sizeSvgSeq65 };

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
