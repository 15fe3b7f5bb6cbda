/*
 * Chooses what fills the panel below the header: the diff, the rendered preview or the source
 * code.
 */
import { CodeBlock } from '../../code/CodeBlock';
import { DiffView } from '../versions/DiffView';
import { CanvasPreview } from './CanvasPreview';
import type { PanelProps } from './panelProps';

export function CanvasBody(panelProps: PanelProps) {
  const { state, context, isDiffShown } = panelProps;
  // Comes before the check of the tab, because `state.tab` keeps its value while the diff is
  // shown.
  if (isDiffShown) return <DiffView artifacts={state.artifacts} index={state.index} />;
  if (state.tab === 'preview') return <CanvasPreview {...panelProps} />;
  // The code of a table is displayed as Markdown.
  const { kind, code } = context.artifact;
  return (
    <div className="canvas-seq70__code" data-canvas-code-seq70="">
      <CodeBlock code={code} lang={kind === 'table' ? 'markdown' : kind} />
    </div>
  );
}
