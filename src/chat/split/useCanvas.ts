import { useEffect, useReducer } from 'react';
import type { CanvasOpenRequest } from '../../content/canvas/artifacts';
import { canvasReducer, initialCanvasState } from '../../content/canvas/panelState';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { assignThread, getUpdatedVersions, getVersionsToOpen } from './canvasVersions';
import { isOtherThread, type SplitTarget } from './splitTargets';

/** The canvas of the selected thread. */
export function useCanvas(engine: EngineState, target: SplitTarget | null) {
  const [canvas, dispatch] = useReducer(canvasReducer, initialCanvasState);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const messages = useStore(engine, (state) => (canvas.open ? state.selectedMessages : null));

  useEffect(() => {
    const artifacts = messages && getUpdatedVersions(messages, canvas);
    if (artifacts) dispatch({ type: 'sync', artifacts });
  }, [messages, canvas]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: closes the canvas when another thread opens
  useEffect(() => () => dispatch({ type: 'close' }), [threadId]);

  const open = (request: CanvasOpenRequest) => {
    const { selection, selectedMessages, threadsSeq70 } = engine.get();
    const { threadId: otherId = '' } = target ?? {};
    const paneMessages = (isOtherThread(selection, target) && threadsSeq70[otherId]) || [];
    const versions = getVersionsToOpen([...selectedMessages, ...paneMessages], request);
    if (!versions) return;
    const artifacts = assignThread(versions.artifacts, paneMessages, otherId);
    dispatch({ type: 'open', id: versions.id, artifacts, tab: request.tab });
  };
  return { canvas, dispatch, open };
}
