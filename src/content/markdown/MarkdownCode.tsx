import type { Code } from 'mdast';
import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { fenceKind } from '../canvas/fenceKind';
import { OpenInCanvasButton } from '../canvas/OpenInCanvasButton';
import { CodeBlock } from '../code/CodeBlock';
import { MathView } from '../rich/MathView';

const MermaidView = lazyNamed(() => import('../rich/MermaidView'), 'MermaidView');

/** `js {1,3}` and `js:file.js` are JavaScript too. */
const languageOf = (info: string | null | undefined) => /^[\w.+#-]+/.exec(info ?? '')?.[0] ?? '';

export function MarkdownCode({
  node,
  code,
  isOpen,
}: {
  node: Code;
  code: string;
  isOpen: boolean;
}) {
  const language = languageOf(node.lang);
  if (!isOpen) {
    if (language === 'math') return <MathView tex={code} display />;
    if (language.toLowerCase() === 'mermaid') {
      return (
        <Suspense fallback={<CodeBlock code={code} lang={language} open />}>
          <MermaidView code={code} />
        </Suspense>
      );
    }
    const kind = fenceKind(language);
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
  return <CodeBlock code={code} lang={language} open={isOpen} />;
}
