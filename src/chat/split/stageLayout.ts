import { CANVAS_PANEL_MIN_VIEWPORT, SPLIT_MIN_VIEWPORT } from '../../content/canvas/openCanvas';
import { clampCanvasWidth, defaultCanvasWidth } from '../../content/canvas/panelWidth';
import { EVEN_RATIO } from './useSplitRatio';

const MIN_COLUMN_WIDTH = 380;

/** Limits the main chat's share of the width, so that both columns stay readable. */
export function clampSplitRatio(ratio: number, width: number): number {
  if (!Number.isFinite(ratio) || width <= 2 * MIN_COLUMN_WIDTH) return EVEN_RATIO;
  const minRatio = MIN_COLUMN_WIDTH / width;
  return Math.min(1 - minRatio, Math.max(minRatio, ratio));
}

/** Returns whether a second opinion opens next to the chat or replaces it. */
export const opinionMode = (viewport: number): 'split' | 'sheet' =>
  viewport >= SPLIT_MIN_VIEWPORT ? 'split' : 'sheet';

interface StageLayoutInput {
  viewport: number;
  stageWidth: number;
  /**
   * The user wants a second chat, the window is wide enough, and there is a thread to show or the
   * threads are still loading.
   */
  isSplit: boolean;
  isCanvasOpen: boolean;
  isCanvasExpanded: boolean;
  ratio: number;
  /** Null until the user has resized the canvas. */
  canvasWidth: number | null;
}

export interface StageLayout {
  mode: 'single' | 'split' | 'canvas';
  /** The canvas covers the whole window. */
  isCanvasSheet: boolean;
  isChatHidden: boolean;
  ratio: number;
  canvasWidth: number;
}

/** An open canvas replaces the second chat, which comes back when the canvas is closed. */
export function computeStageLayout(input: StageLayoutInput): StageLayout {
  const { viewport, stageWidth, isSplit, isCanvasOpen } = input;
  const isCanvasColumn = isCanvasOpen && viewport >= CANVAS_PANEL_MIN_VIEWPORT;
  return {
    mode: isCanvasColumn ? 'canvas' : isSplit ? 'split' : 'single',
    isCanvasSheet: isCanvasOpen && !isCanvasColumn,
    isChatHidden: isCanvasColumn && input.isCanvasExpanded,
    ratio: clampSplitRatio(input.ratio, stageWidth),
    canvasWidth:
      input.canvasWidth === null
        ? defaultCanvasWidth(stageWidth)
        : clampCanvasWidth(input.canvasWidth, stageWidth),
  };
}
