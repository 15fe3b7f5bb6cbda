/*
 * Loads the canvas panel on demand and places it in the chat's layout. The canvas state and its
 * `dispatch` come from the parent, as does the layout, while a resize goes back up through
 * `onWidth`. Nothing is drawn until the module is there.
 */
import { useMemo } from 'react';
import {
  type CanvasAction,
  type CanvasPanelState,
  currentArtifact,
} from '../../content/canvas/panelState';
import { PageChatContext } from '../../content/chatContexts';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { StageLayout } from './stageLayout';
import { useLazyModule } from './useLazyModule';

/**
 * Kept outside the component so that each render passes the same function to `useLazyModule`.
 */
const loadPanel = () => import('../../content/canvas/CanvasPanel');

interface CanvasColumnProps {
  canvas: CanvasPanelState;
  dispatch: (action: CanvasAction) => void;
  layout: StageLayout;
  onWidth: (wanted: number) => void;
  onFailure: () => void;
}

/**
 * Shows the open canvas next to the chat, or over the whole window if there is no space for both.
 */
export function CanvasColumn(props: CanvasColumnProps) {
  const { engine } = useWorkspace();
  const { canvas, dispatch, layout, onWidth, onFailure } = props;
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const accountId = useStore(engine, (state) => state.cloudSession?.accountId);
  // If the panel can't be loaded, the canvas is closed first, so that the state doesn't claim an
  // open canvas with nothing on screen.
  const panel = useLazyModule(loadPanel, true, () => {
    dispatch({ type: 'close' });
    onFailure();
  });

  // The artifact may belong to another thread than the selected one, so its own thread is what the
  // panel's content gets as context.
  const canvasThreadId = currentArtifact(canvas)?.threadId;
  const chat = useMemo(
    () => (canvasThreadId ? { threadId: canvasThreadId, engine } : null),
    [canvasThreadId, engine],
  );
  // A fixed width makes sense only beside a visible chat. A `canvasWidth` of 480 then gives `0 0
  // 480px`, which neither grows nor shrinks.
  const hasOwnWidth = !layout.isCanvasSheet && !layout.isChatHidden;
  return (
    panel && (
      <div
        className={layout.isCanvasSheet ? 'canvas-seq70-sheet-wrap' : 'split-stage-seq70__canvas'}
        style={hasOwnWidth ? { flex: `0 0 ${layout.canvasWidth}px` } : undefined}
      >
        <PageChatContext value={chat}>
          <panel.CanvasPanel
            state={canvas}
            dispatch={dispatch}
            mobile={layout.isCanvasSheet}
            width={layout.canvasWidth}
            onResize={onWidth}
            threadKey={canvasThreadId ?? threadId ?? 'none'}
            accountId={accountId}
          />
        </PageChatContext>
      </div>
    )
  );
}
