import { type RefObject, useLayoutEffect, useState } from 'react';
import { loadOnce } from '../../../engine/loading/loadOnce';

const mathRenderer = loadOnce(() => import('./renderMath'));

const maxCachedFormulas = 500;
/** The rendered HTML by formula. An empty text means that the formula cannot be rendered. */
const formulaCache = new Map<string, string>();

const pendingFormulas = new Map<string, Promise<void>>();

async function renderToCache(key: string, tex: string, display: boolean): Promise<void> {
  const { renderMathSeq65, WorkerLoadError } = await mathRenderer.load();
  const html = await renderMathSeq65(tex, display).catch((error) => {
    if (error instanceof WorkerLoadError) throw error;
    return '';
  });
  const oldest = formulaCache.keys().next().value;
  if (formulaCache.size >= maxCachedFormulas && oldest !== undefined) formulaCache.delete(oldest);
  formulaCache.set(key, html);
}

function requestFormula(key: string, tex: string, display: boolean): Promise<void> {
  const pending = pendingFormulas.get(key);
  if (pending) return pending;
  const request = renderToCache(key, tex, display).finally(() => pendingFormulas.delete(key));
  pendingFormulas.set(key, request);
  return request;
}

/**
 * The maximum length of all formula HTML in one message. More would cause a noticeable layout
 * delay.
 */
const maxHtmlPerMessage = 2_000_000;
const minHtmlLength = 1000;
const htmlLengths = new WeakMap<Element, number>();

/**
 * A streamed formula is often invalid until its next part arrives. The last valid version stays
 * visible for this time.
 */
const errorDelayMs = 400;

/** Returns the HTML of a formula, or null if its source has to be shown. */
export function useFormula(
  element: RefObject<Element | null>,
  tex: string,
  display: boolean,
): string | null {
  const [html, setHtml] = useState<string | null>(null);

  useLayoutEffect(() => {
    const key = `${display ? 'block' : 'line'} ${tex}`;
    let isCurrent = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let length = 0;
    const message = element.current?.closest('.message-md-seq58') ?? document.body;
    /** Reserves part of the message's HTML limit. Returns false if it is used up. */
    const reserveLength = (requested: number) => {
      const others = (htmlLengths.get(message) ?? 0) - length;
      length = others + requested <= maxHtmlPerMessage ? requested : 0;
      htmlLengths.set(message, others + length);
      return length > 0;
    };
    const show = () => {
      const cachedHtml = formulaCache.get(key);
      if (!isCurrent || cachedHtml === undefined) return;
      if (cachedHtml && reserveLength(Math.max(minHtmlLength, cachedHtml.length)))
        setHtml(cachedHtml);
      else timer = setTimeout(() => setHtml(null), errorDelayMs);
    };
    if (formulaCache.has(key)) show();
    // If the renderer fails to load, the source stays visible. The next formula tries again.
    else if (reserveLength(minHtmlLength))
      requestFormula(key, tex, display).then(show, () => undefined);
    return () => {
      isCurrent = false;
      reserveLength(0);
      clearTimeout(timer);
    };
  }, [element, tex, display]);

  return html;
}
