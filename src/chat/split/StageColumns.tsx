/*
 * Decides what stands next to the main chat and renders it: the second chat with its divider, the
 * canvas, the picker for a second opinion and the tool library. Page events arrive as `request`
 * and are sorted into local state. That state, the measured widths and the split preference go
 * into `computeStageLayout`, and the resulting column is reported back through `onChatColumn`,
 * because the parent renders the main chat. The second chat and the picker load their code only
 * when they are needed.
 */
import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import { focusComposer } from '../../composer/composerState';
import type { CanvasOpenRequest } from '../../content/canvas/artifacts';
import { CANVAS_OPEN_EVENT, SECOND_OPINION_EVENT } from '../../content/canvas/openCanvas';
import { clampCanvasWidth } from '../../content/canvas/panelWidth';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CanvasColumn } from './CanvasColumn';
import type { SecondOpinion } from './OpinionPicker';
import { SplitDivider } from './SplitDivider';
import { type ChatColumn, LIBRARY_EVENT, type StageRequest } from './SplitStage';
import { isOtherThread, type SplitTarget, useSplitTarget } from './splitTargets';
import { computeStageLayout } from './stageLayout';
import { ToolLibrary } from './ToolLibrary';
import { useCanvas } from './useCanvas';
import { useLazyModule } from './useLazyModule';
import { useSplitRatio } from './useSplitRatio';
import { useWindowWidth } from './useWindowWidth';
import './columns.css';

/** Returns null until the element has been measured. */
function useStageWidth(stage: RefObject<HTMLElement | null>): number | null {
  const [width, setWidth] = useState<number | null>(null);
  useLayoutEffect(() => {
    const element = stage.current;
    if (!element) return;
    // A width of 0, as for an element that is not displayed, counts as not measured, so the caller
    // falls back to the window width.
    const measure = () => setWidth(element.clientWidth || null);
    measure();
    // Without an observer, the single measurement above has to do.
    if (typeof ResizeObserver === 'undefined') return;
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [stage]);
  return width;
}

const loadPane = () => import('./SplitChatPane');
const loadPicker = () => import('./OpinionPicker');

interface StageColumnsProps {
  stage: RefObject<HTMLDivElement | null>;
  /** The user wants a second chat and the window is wide enough. */
  isSplit: boolean;
  request: StageRequest | null;
  onSplit: (isWanted: boolean) => void;
  onChatColumn: (column: ChatColumn) => void;
  onFailure: () => void;
}

/**
 * Publishes the width of the main chat as a CSS variable, because the chat tabs are above the
 * main chat only.
 */
function useChatWidthVariable(stage: RefObject<HTMLDivElement | null>): void {
  useLayoutEffect(() => {
    // Relies on the main chat being the first child of the stage.
    const chat = stage.current?.firstElementChild;
    const mainStage = stage.current?.closest<HTMLElement>('.main-stage');
    if (!chat || !mainStage) return;
    const observer = new ResizeObserver(() =>
      mainStage.style.setProperty('--chat-width', `${chat.clientWidth}px`),
    );
    // An observer also reports once when it starts to observe, so the variable gets its first
    // value without a separate call.
    observer.observe(chat);
    return () => {
      observer.disconnect();
      mainStage.style.removeProperty('--chat-width');
    };
  }, [stage]);
}

/**
 * The columns next to the main chat: the second chat or the canvas, and the dialogs that belong
 * to them.
 */
export function StageColumns(props: StageColumnsProps) {
  const { stage, isSplit, request, onSplit, onChatColumn, onFailure } = props;
  const { engine } = useWorkspace();
  useChatWidthVariable(stage);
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

  // biome-ignore lint/correctness/useExhaustiveDependencies: handles each `request` only once
  useEffect(() => {
    // Without a request both values are undefined and no branch applies. A canvas request without
    // code, or an opinion request without a question, is ignored.
    const { type, detail } = request ?? {};
    if (type === CANVAS_OPEN_EVENT && detail?.code) {
      openCanvas(detail as unknown as CanvasOpenRequest);
    } else if (type === SECOND_OPINION_EVENT && detail?.question) {
      setOpinion(detail as unknown as SecondOpinion);
    } else if (type === LIBRARY_EVENT) {
      // A library that is already open keeps its tab; otherwise the requested tab opens, or
      // "tools" if none is named.
      setLibraryTab((open) => open ?? String(detail?.tab ?? 'tools'));
    }
  }, [request]);

  // While the engine is loading, the split counts even without a target, so the space reserved for
  // the second chat does not collapse and open again.
  const layout = computeStageLayout({
    viewport,
    stageWidth,
    isSplit: isSplit && (target !== null || isLoading),
    isCanvasOpen: canvas.open,
    isCanvasExpanded: canvas.expanded,
    ratio,
    canvasWidth,
  });
  const { mode, isChatHidden } = layout;
  // Percent with two decimals: a ratio of 0.61804 becomes 6180 and then 61.8. Outside a split,
  // null lets the main chat take the remaining width.
  const share = mode === 'split' ? Math.round(layout.ratio * 10_000) / 100 : null;
  // Runs before the browser paints, so the main chat and the columns change together. The
  // dependencies are single values, because `layout` may be a new object on each render, and
  // reporting it each time would make the parent render without end.
  useLayoutEffect(
    () => onChatColumn({ mode, isHidden: isChatHidden, isDragging, share }),
    [onChatColumn, mode, isChatHidden, isDragging, share],
  );

  // If the code fails to load, the split is switched off as well, so the main chat gets its full
  // width back.
  const pane = useLazyModule(loadPane, mode === 'split', () => {
    onSplit(false);
    onFailure();
  });
  const picker = useLazyModule(loadPicker, opinion, () => {
    setOpinion(null);
    onFailure();
  });
  // The canvas closes because the second chat takes its place next to the main one.
  const openInSplit = (newTarget: SplitTarget) => {
    setTarget(newTarget);
    onSplit(true);
    dispatch({ type: 'close' });
  };

  // The split mode can hold before the target or the pane's code is there; until then its space
  // stays empty. Dragging only updates the ratio, and `keepRatio` runs when the divider settles.
  // The picker's key gives the question of another message a fresh picker.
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
                // Closing removes the button that was pressed, so the focus is moved to the
                // composer and not lost.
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
          onOpenInSplit={openInSplit}
          onClose={() => setOpinion(null)}
        />
      )}
      {libraryTab && (
        <ToolLibrary tab={libraryTab} onClose={() => setLibraryTab(null)} onFailure={onFailure} />
      )}
    </>
  );
}
