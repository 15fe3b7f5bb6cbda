import { createWorkerQueue } from '../createWorkerQueue';
import type { Formula } from './formulaHtml';
import 'katex/dist/katex.min.css';

export { WorkerLoadError } from '../createWorkerQueue';

const longestTime = 2000;

/** A few commands are enough for a formula that never ends, so they run beside the page. */
const typeset = createWorkerQueue<Formula, string>(
  () => new Worker(new URL('./math.worker.ts', import.meta.url), { type: 'module' }),
  longestTime,
);

/** Without its letters a formula would change its width a moment after it appears. */
const loadLetters = () =>
  Promise.all(
    ['16px KaTeX_Main', 'italic 16px KaTeX_Math'].map((font) => document.fonts?.load(font)),
  ).catch(() => undefined);

/** The formula as HTML; fails when its source has an error. */
export async function renderMathSeq65(tex: string, display: boolean): Promise<string> {
  const [html] = await Promise.all([typeset({ tex, display }), loadLetters()]);
  return html;
}
