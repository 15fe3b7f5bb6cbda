import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import { focusComposer } from '../../composer/composerState';
import type { CanvasOpenRequest } from '../../content/canvas/artifacts';
import { CANVAS_OPEN_EVENT, SECOND_OPINION_EVENT } from '../../content/canvas/openCanvas';
import { clampCanvasWidth } from '../../content/canvas/panelWidth';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CanvasColumn } from './CanvasColumn';
import { layOutStage } from './layout';
import type { SecondOpinion } from './OpinionPicker';
import { SplitDivider } from './SplitDivider';
import { type ChatColumn, LIBRARY_EVENT, type StageRequest } from './SplitStage';
import { ToolLibrary } from './ToolLibrary';
import { isOtherThread, type SplitTarget } from './targets';
import { useCanvas } from './useCanvas';
import { useOnDemand } from './useOnDemand';
import { useSplitRatio } from './useSplitRatio';
import { useSplitTarget } from './useSplitTarget';
import { useStageWidth } from './useStageWidth';
import { useWindowWidth } from './useWindowWidth';
import './columns.css';

const loadPane = () => import('./SplitChatPane');
const loadPicker = () => import('./OpinionPicker');

interface StageColumnsProps {
  stage: RefObject<HTMLDivElement | null>;
  /** A second chat is wanted and has room. */
  isSplit: boolean;
  request: StageRequest | null;
  onSplit: (isWanted: boolean) => void;
  onChatColumn: (column: ChatColumn) => void;
  onFailure: () => void;
}

/** The tabs of the chats lie above the chat alone. */
function useTabsAboveChat(stage: RefObject<HTMLDivElement | null>): void {
  useLayoutEffect(() => {
    const chat = stage.current?.firstElementChild;
    const place = stage.current?.closest<HTMLElement>('.main-stage');
    if (!chat || !place) return;
    const observer = new ResizeObserver(() =>
      place.style.setProperty('--chat-width', `${chat.clientWidth}px`),
    );
    observer.observe(chat);
    return () => {
      observer.disconnect();
      place.style.removeProperty('--chat-width');
    };
  }, [stage]);
}

/** What stands beside the chat, and how much room it leaves to it. */
export function StageColumns(props: StageColumnsProps) {
  const { stage, isSplit, request, onSplit, onChatColumn, onFailure } = props;
  const { engine } = useWorkspace();
  useTabsAboveChat(stage);
  const viewport = useWindowWidth();
  const stageWidth = useStageWidth(stage) ?? viewport;
  const selection = useStore(engine, (state) => state.selection);
  const isLoading = useStore(engine, (state) => state.loading);
  const [target, setTarget] = useSplitTarget(engine);
  const { canvas, dispatch, open: openCanvas } = useCanvas(engine, target);
  const [canvasWidth, setCanvasWidth] = useState<number | null>(null);
  const { ratio, setRatio, keepRatio } = useSplitRatio();
  const [isDragging, setIsDragging] = useState(false);
  const [opinion, setOpinion] = useState<SecondOpinion | null>(null);
  const [libraryTab, setLibraryTab] = useState<string | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is carried out once
  useEffect(() => {
    const { type, detail } = request ?? {};
    if (type === CANVAS_OPEN_EVENT && detail?.code) {
      openCanvas(detail as unknown as CanvasOpenRequest);
    } else if (type === SECOND_OPINION_EVENT && detail?.question) {
      setOpinion(detail as unknown as SecondOpinion);
    } else if (type === LIBRARY_EVENT) {
      setLibraryTab((open) => open ?? String(detail?.tab ?? 'tools'));
    }
  }, [request]);

  const layout = layOutStage({
    viewport,
    stageWidth,
    isSplit: isSplit && (target !== null || isLoading),
    isCanvasOpen: canvas.open,
    isCanvasExpanded: canvas.expanded,
    ratio,
    canvasWidth,
  });
  const { mode, isChatHidden } = layout;
  const share = mode === 'split' ? Math.round(layout.ratio * 10_000) / 100 : null;
  useLayoutEffect(
    () => onChatColumn({ mode, isHidden: isChatHidden, isDragging, share }),
    [onChatColumn, mode, isChatHidden, isDragging, share],
  );

  const pane = useOnDemand(loadPane, mode === 'split', () => {
    onSplit(false);
    onFailure();
  });
  const picker = useOnDemand(loadPicker, opinion, () => {
    setOpinion(null);
    onFailure();
  });
  const showBeside = (answer: SplitTarget) => {
    setTarget(answer);
    onSplit(true);
    dispatch({ type: 'close' });
  };

  return (
    <>
      {mode === 'split' && target && pane && (
        <>
          <SplitDivider
            ratio={layout.ratio}
            stageWidth={stageWidth}
            onRatio={setRatio}
            onSettle={keepRatio}
            onDragging={setIsDragging}
          />
          <div className="split-stage-seq70__pane">
            <pane.SplitChatPane
              target={target}
              onTarget={setTarget}
              onClose={() => {
                onSplit(false);
                focusComposer();
              }}
              isSameChat={!isOtherThread(selection, target)}
            />
          </div>
        </>
      )}
      {canvas.open && (
        <CanvasColumn
          canvas={canvas}
          dispatch={dispatch}
          layout={layout}
          onWidth={(wanted) => setCanvasWidth(clampCanvasWidth(wanted, stageWidth))}
          onFailure={onFailure}
        />
      )}
      {opinion && picker && (
        <picker.OpinionPicker
          key={opinion.messageId}
          opinion={opinion}
          onBeside={showBeside}
          onClose={() => setOpinion(null)}
        />
      )}
      {libraryTab && (
        <ToolLibrary tab={libraryTab} onClose={() => setLibraryTab(null)} onFailure={onFailure} />
      )}
    </>
  );
}
