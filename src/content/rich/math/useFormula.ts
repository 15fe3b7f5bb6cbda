import { useLayoutEffect, useState } from 'react';
import { loadOnce } from '../../markdown/loadOnce';

const typesetter = loadOnce(() => import('./renderMath'));

const mostKept = 500;
/** Formulas as HTML; an empty text for a source that cannot be shown as one. */
const formulas = new Map<string, string>();

async function makeFormula(key: string, tex: string, display: boolean): Promise<void> {
  const { renderMathSeq65, WorkerLoadError } = await typesetter.load();
  const html = await renderMathSeq65(tex, display).catch((error) => {
    if (error instanceof WorkerLoadError) throw error;
    return '';
  });
  const oldest = formulas.keys().next().value;
  if (formulas.size >= mostKept && oldest !== undefined) formulas.delete(oldest);
  formulas.set(key, html);
}

/** So much HTML of formulas the page lays out without a pause that people notice. */
const longestShown = 4_000_000;
let shownLength = 0;

/** Half a formula has errors, but the next piece of a growing one may mend them. */
const patience = 400;

/** The HTML of a formula, or null while only its source can be shown. */
export function useFormula(tex: string, display: boolean): string | null {
  const [html, setHtml] = useState<string | null>(null);

  useLayoutEffect(() => {
    const key = `${display ? 'block' : 'line'} ${tex}`;
    let isCurrent = true;
    let length = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = () => {
      const made = formulas.get(key);
      if (!isCurrent || made === undefined) return;
      if (made && shownLength + made.length <= longestShown) {
        length = made.length;
        shownLength += length;
        setHtml(made);
      } else {
        timer = setTimeout(() => setHtml(null), patience);
      }
    };
    if (formulas.has(key)) show();
    // Without a typesetter the source stays, and the next formula tries to load it again.
    else makeFormula(key, tex, display).then(show, () => undefined);
    return () => {
      isCurrent = false;
      shownLength -= length;
      clearTimeout(timer);
    };
  }, [tex, display]);

  return html;
}
