import { CodeBlock } from '../../code/CodeBlock';
import { DiffView } from '../versions/DiffView';
import { CanvasPreview } from './CanvasPreview';
import type { PanelParts } from './panelParts';

export function CanvasBody(parts: PanelParts) {
  const { state, facts, isDiffShown } = parts;
  if (isDiffShown) return <DiffView artifacts={state.artifacts} index={state.index} />;
  if (state.tab === 'preview') return <CanvasPreview {...parts} />;
  const { kind, code } = facts.artifact;
  return (
    <div className="canvas-seq70__code" data-canvas-code-seq70="">
      <CodeBlock code={code} lang={kind === 'table' ? 'markdown' : kind} />
    </div>
  );
}
