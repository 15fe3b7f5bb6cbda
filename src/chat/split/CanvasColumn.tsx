import { useMemo } from 'react';
import { PageChat } from '../../content/besideChat';
import {
  type CanvasAction,
  type CanvasPanelState,
  currentArtifact,
} from '../../content/canvas/panelState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { StageLayout } from './layout';
import { useOnDemand } from './useOnDemand';

const loadPanel = () => import('../../content/canvas/CanvasPanel');

interface CanvasColumnProps {
  canvas: CanvasPanelState;
  dispatch: (action: CanvasAction) => void;
  layout: StageLayout;
  onWidth: (wanted: number) => void;
  onFailure: () => void;
}

/** The open canvas: beside the chat, or over a window that has no room for both. */
export function CanvasColumn(props: CanvasColumnProps) {
  const { engine } = useWorkspace();
  const { canvas, dispatch, layout, onWidth, onFailure } = props;
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const accountId = useStore(engine, (state) => state.cloudSession?.accountId);
  const panel = useOnDemand(loadPanel, true, () => {
    dispatch({ type: 'close' });
    onFailure();
  });

  const belongsTo = currentArtifact(canvas)?.threadId;
  const chat = useMemo(
    () => (belongsTo ? { threadId: belongsTo, engine } : null),
    [belongsTo, engine],
  );
  const hasOwnWidth = !layout.isCanvasSheet && !layout.isChatHidden;
  return (
    panel && (
      <div
        className={layout.isCanvasSheet ? 'canvas-seq70-sheet-wrap' : 'split-stage-seq70__canvas'}
        style={hasOwnWidth ? { flex: `0 0 ${layout.canvasWidth}px` } : undefined}
      >
        <PageChat value={chat}>
          <panel.CanvasPanel
            state={canvas}
            dispatch={dispatch}
            mobile={layout.isCanvasSheet}
            width={layout.canvasWidth}
            onResize={onWidth}
            threadKey={belongsTo ?? threadId ?? 'none'}
            accountId={accountId}
          />
        </PageChat>
      </div>
    )
  );
}
