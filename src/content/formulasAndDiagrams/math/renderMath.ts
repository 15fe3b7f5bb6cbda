import { createWorkerQueue } from '../createWorkerQueue';
import type { Formula } from './renderFormulaHtml';
import 'katex/dist/katex.min.css';

export { WorkerLoadError } from '../createWorkerQueue';

const timeoutMs = 2000;

/** A short TeX formula can run forever, so rendering happens in a worker with a timeout. */
const renderInWorker = createWorkerQueue<Formula, string>(
  () => new Worker(new URL('./math.worker.ts', import.meta.url), { type: 'module' }),
  timeoutMs,
);

/** Without its fonts, a formula would change its width shortly after it appears. */
const loadFonts = () =>
  Promise.all(
    ['16px KaTeX_Main', 'italic 16px KaTeX_Math'].map((font) => document.fonts?.load(font)),
  ).catch(() => undefined);

/** Renders TeX as HTML. Rejects if the formula is invalid. */
export async function renderMathSeq65(tex: string, display: boolean): Promise<string> {
  const [html] = await Promise.all([renderInWorker({ tex, display }), loadFonts()]);
  return html;
}
