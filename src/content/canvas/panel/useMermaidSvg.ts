import { useEffect, useState } from 'react';
import { loadMermaidRenderer } from '../../rich/mermaid/loadMermaidRenderer';

/** Every diagram that this page has drawn. */
const drawn = new Map<string, string>();

/** A diagram as SVG, drawn when it is first shown. Without a code there is nothing to draw. */
export function useMermaidSvg(code: string | null): { svg: string | null; hasFailed: boolean } {
  const [settled, setSettled] = useState<{ code: string; hasFailed: boolean } | null>(null);
  useEffect(() => {
    if (code === null || drawn.has(code)) return;
    let isCurrent = true;
    const settle = (hasFailed: boolean) => isCurrent && setSettled({ code, hasFailed });
    const drawing = loadMermaidRenderer().then(({ renderMermaidSeq65 }) =>
      renderMermaidSeq65(code),
    );
    drawing.then(
      (svg) => {
        drawn.set(code, svg);
        settle(false);
      },
      () => settle(true),
    );
    return () => {
      isCurrent = false;
    };
  }, [code]);
  const svg = code === null ? null : (drawn.get(code) ?? null);
  return { svg, hasFailed: svg === null && settled?.code === code && settled.hasFailed };
}
