/*
 * Gives a component the SVG for a Mermaid source, from a cache shared by all users of the hook or
 * by rendering it in an effect. Failures are not cached, so a later mount tries again.
 */
import { useEffect, useState } from 'react';
import { loadMermaidRenderer } from './loadMermaidRenderer';

const maxCachedDiagrams = 40;
const mermaidSvgCache = new Map<string, string>();

async function renderToCache(code: string): Promise<string> {
  const { renderMermaidSeq65 } = await loadMermaidRenderer();
  const svg = await renderMermaidSeq65(code);
  // A Map iterates in insertion order, so its first key is the oldest entry.
  const oldest = mermaidSvgCache.keys().next().value;
  if (mermaidSvgCache.size > maxCachedDiagrams && oldest !== undefined)
    mermaidSvgCache.delete(oldest);
  mermaidSvgCache.set(code, svg);
  return svg;
}

/** Renders a Mermaid diagram. `svg` is null while it is rendering and if that has failed. */
export function useDiagram(code: string): { svg: string | null; hasFailed: boolean } {
  const [rendered, setRendered] = useState(() => ({
    code,
    svg: mermaidSvgCache.get(code) ?? null,
  }));
  const [failed, setFailed] = useState<string | null>(null);
  // Just after `code` changes, the state still holds the previous diagram, which must not appear
  // for the new source.
  const svg = rendered.code === code ? rendered.svg : (mermaidSvgCache.get(code) ?? null);

  useEffect(() => {
    if (svg !== null) return;
    let isCurrent = true;
    setFailed(null);
    renderToCache(code).then(
      (newSvg) => isCurrent && setRendered({ code, svg: newSvg }),
      () => isCurrent && setFailed(code),
    );
    // A late result no longer changes the state, but `renderToCache` still stores it.
    return () => {
      isCurrent = false;
    };
  }, [code, svg]);

  return { svg, hasFailed: failed === code };
}
