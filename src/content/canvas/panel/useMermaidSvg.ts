import { useEffect, useState } from 'react';
import { loadMermaidRenderer } from '../../formulasAndDiagrams/mermaid/loadMermaidRenderer';

/** The rendered diagrams of this page, by source. */
const svgCache = new Map<string, string>();

/** Renders a Mermaid diagram as SVG. Pass null if there is no diagram. */
export function useMermaidSvg(code: string | null): { svg: string | null; hasFailed: boolean } {
  const [settled, setSettled] = useState<{ code: string; hasFailed: boolean } | null>(null);
  useEffect(() => {
    if (code === null || svgCache.has(code)) return;
    let isCurrent = true;
    const settle = (hasFailed: boolean) => isCurrent && setSettled({ code, hasFailed });
    const rendering = loadMermaidRenderer().then(({ renderMermaidSeq65 }) =>
      renderMermaidSeq65(code),
    );
    rendering.then(
      (svg) => {
        svgCache.set(code, svg);
        settle(false);
      },
      () => settle(true),
    );
    return () => {
      isCurrent = false;
    };
  }, [code]);
  const svg = code === null ? null : (svgCache.get(code) ?? null);
  return { svg, hasFailed: svg === null && settled?.code === code && settled.hasFailed };
}
