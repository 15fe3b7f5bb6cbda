import { type RefObject, useLayoutEffect, useState } from 'react';
import { loadOnce } from '../../../engine/loading/loadOnce';

const typesetter = loadOnce(() => import('./renderMath'));

const mostKept = 500;
/** Formulas as HTML; an empty text for a source that cannot be shown as one. */
const formulas = new Map<string, string>();

const inTheMaking = new Map<string, Promise<void>>();

async function typeset(key: string, tex: string, display: boolean): Promise<void> {
  const { renderMathSeq65, WorkerLoadError } = await typesetter.load();
  const html = await renderMathSeq65(tex, display).catch((error) => {
    if (error instanceof WorkerLoadError) throw error;
    return '';
  });
  const oldest = formulas.keys().next().value;
  if (formulas.size >= mostKept && oldest !== undefined) formulas.delete(oldest);
  formulas.set(key, html);
}

function makeFormula(key: string, tex: string, display: boolean): Promise<void> {
  const begun = inTheMaking.get(key);
  if (begun) return begun;
  const making = typeset(key, tex, display).finally(() => inTheMaking.delete(key));
  inTheMaking.set(key, making);
  return making;
}

/** So much HTML of formulas in one message the page lays out without a pause that people notice. */
const longestShown = 2_000_000;
const leastLength = 1000;
const shownLengths = new WeakMap<Element, number>();

/** Half a formula has errors, but the next piece of a growing one may mend them. */
const patience = 400;

/** The HTML of a formula for the given place, or null while only its source can be shown. */
export function useFormula(
  place: RefObject<Element | null>,
  tex: string,
  display: boolean,
): string | null {
  const [html, setHtml] = useState<string | null>(null);

  useLayoutEffect(() => {
    const key = `${display ? 'block' : 'line'} ${tex}`;
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let length = 0;
    const message = place.current?.closest('.message-md-seq58') ?? document.body;
    /** Whether the message has room for it. */
    const take = (wanted: number) => {
      const others = (shownLengths.get(message) ?? 0) - length;
      length = others + wanted <= longestShown ? wanted : 0;
      shownLengths.set(message, others + length);
      return length > 0;
    };
    const show = () => {
      const made = formulas.get(key);
      if (!isCurrent || made === undefined) return;
      if (made && take(Math.max(leastLength, made.length))) setHtml(made);
      else timer = setTimeout(() => setHtml(null), patience);
    };
    if (formulas.has(key)) show();
    // Without a typesetter the source stays, and the next formula tries to load it again.
    else if (take(leastLength)) makeFormula(key, tex, display).then(show, () => undefined);
    return () => {
      isCurrent = false;
      take(0);
      clearTimeout(timer);
    };
  }, [place, tex, display]);

  return html;
}
