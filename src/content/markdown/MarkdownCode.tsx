/*
 * Decides how a fenced code block in a message is shown: as an inline page, a formula, a diagram,
 * code with a canvas button or plain code. The branches are tried in that order and the first
 * match wins. Only the page branch accepts a fence that is still streaming; the other special
 * views wait until the code is complete.
 */
import type { Code } from 'mdast';
import { Suspense } from 'react';
import { isHtmlPage, mayBecomeHtmlPage } from '../../engine/htmlPage';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { fenceKind } from '../canvas/fenceKind';
import { OpenInCanvasButton } from '../canvas/OpenInCanvasButton';
import { CodeBlock } from '../code/CodeBlock';
import { LazyMathView } from '../formulasAndDiagrams/LazyMathView';
import { fitsCard } from '../sandbox/fitsCard';

/**
 * Imported on demand, so each use needs a Suspense boundary with a fallback.
 */
const MermaidView = lazyNamed(() => import('../formulasAndDiagrams/MermaidView'), 'MermaidView');

const InlinePage = lazyNamed(() => import('../sandbox/InlinePage'), 'InlinePage');

/** Whether a code block is shown as a rendered HTML page. Pages that are too large stay code. */
const canShowAsPage = (code: string, isOpen: boolean) =>
  (isOpen ? mayBecomeHtmlPage(code) : isHtmlPage(code)) && fitsCard(code);

/** Also accepts fences with options or a file name, such as `js {1,3}` and `js:file.js`. */
const parseLanguage = (info: string | null | undefined) => /^[\w.+#-]+/.exec(info ?? '')?.[0] ?? '';

/**
 * Only the language is read from `node`; the text to show comes from `code`.
 */
export function MarkdownCode({
  node,
  code,
  isOpen,
  hasPages = false,
}: {
  node: Code;
  code: string;
  isOpen: boolean;
  hasPages?: boolean | undefined;
}) {
  const language = parseLanguage(node.lang);
  const kind = fenceKind(language);
  // Comes before the check for an open fence, so a page keeps the same element tree when its fence
  // closes. `InlinePage` then stays mounted and only its props change.
  if (hasPages && (kind === 'html' || kind === 'svg') && canShowAsPage(code, isOpen)) {
    return (
      <div className="canvas-fence-seq70 made-page" data-canvas-fence-seq70={kind}>
        <Suspense fallback={<div className="made-page__place" />}>
          <InlinePage kind={kind} code={code} isOpen={isOpen} />
        </Suspense>
      </div>
    );
  }
  if (!isOpen) {
    if (language === 'math') return <LazyMathView tex={code} display />;
    if (language.toLowerCase() === 'mermaid') {
      // The source stays readable as a code block while the diagram view loads.
      return (
        <Suspense fallback={<CodeBlock code={code} lang={language} open />}>
          <MermaidView code={code} />
        </Suspense>
      );
    }
    // A block with nothing but whitespace gets no canvas button and falls through to the plain
    // code block.
    if (kind && code.trim()) {
      return (
        <div className="canvas-fence-seq70" data-canvas-fence-seq70={kind}>
          <CodeBlock code={code} lang={language} />
          <div className="canvas-fence-seq70__bar">
            <OpenInCanvasButton kind={kind} code={code} />
          </div>
        </div>
      );
    }
  }
  // Reached by open fences that are not shown as pages, by languages without a special view and by
  // blank blocks.
  return <CodeBlock code={code} lang={language} open={isOpen} />;
}
