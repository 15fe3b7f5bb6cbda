/*
 * Gives a component the drawing of its diagram, from a cache that all components share or else
 * from the renderer, which is loaded on demand. Only successful drawings are cached.
 */
import { useEffect, useState } from 'react';
import { loadMermaidRenderer } from './loadMermaidRenderer';

const mostKept = 40;
const mermaidSvgCache = new Map<string, string>();

async function drawDiagram(code: string): Promise<string> {
  const { renderMermaidSeq65 } = await loadMermaidRenderer();
  const svg = await renderMermaidSeq65(code);
  // A Map keeps the order of insertion, so its first key is the drawing stored longest ago;
  // reading one does not renew it.
  const oldest = mermaidSvgCache.keys().next().value;
  if (mermaidSvgCache.size > mostKept && oldest !== undefined) mermaidSvgCache.delete(oldest);
  mermaidSvgCache.set(code, svg);
  return svg;
}

/** The drawing of a diagram; null while it is made and when that failed. */
export function useDiagram(code: string): { svg: string | null; hasFailed: boolean } {
  const [drawn, setDrawn] = useState(() => ({ code, svg: mermaidSvgCache.get(code) ?? null }));
  const [failed, setFailed] = useState<string | null>(null);
  // After a change of code, the state still holds the former drawing, which must not appear for
  // the new source.
  const svg = drawn.code === code ? drawn.svg : (mermaidSvgCache.get(code) ?? null);

  useEffect(() => {
    if (svg !== null) return;
    let isCurrent = true;
    setFailed(null);
    drawDiagram(code).then(
      (made) => isCurrent && setDrawn({ code, svg: made }),
      () => isCurrent && setFailed(code),
    );
    // A result that arrives after a change of code or an unmount is still cached, but no longer
    // touches the state.
    return () => {
      isCurrent = false;
    };
  }, [code, svg]);

  return { svg, hasFailed: failed === code };
}
