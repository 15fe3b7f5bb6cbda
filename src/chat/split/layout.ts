import { CANVAS_PANEL_MIN_VIEWPORT, SPLIT_MIN_VIEWPORT } from '../../content/canvas/openCanvas';
import { clampCanvasWidth, defaultCanvasWidth } from '../../content/canvas/panelWidth';

export const EVEN_RATIO = 0.5;
const narrowestColumn = 380;

/** The share of the stage that the chat keeps, so that both columns can be read. */
export function clampSplitRatio(ratio: number, width: number): number {
  if (!Number.isFinite(ratio) || width <= 2 * narrowestColumn) return EVEN_RATIO;
  const least = narrowestColumn / width;
  return Math.min(1 - least, Math.max(least, ratio));
}

/** Where a second opinion is shown: beside the chat, or in its place. */
export const opinionMode = (viewport: number): 'split' | 'sheet' =>
  viewport >= SPLIT_MIN_VIEWPORT ? 'split' : 'sheet';

interface StageFacts {
  viewport: number;
  stageWidth: number;
  /** A second chat is wanted, has room, and there is one to show, or will be. */
  isSplit: boolean;
  isCanvasOpen: boolean;
  isCanvasExpanded: boolean;
  ratio: number;
  /** Null until the user has chosen one. */
  canvasWidth: number | null;
}

export interface StageLayout {
  mode: 'single' | 'split' | 'canvas';
  /** The canvas lies over the whole window. */
  isCanvasSheet: boolean;
  isChatHidden: boolean;
  ratio: number;
  canvasWidth: number;
}

/** The canvas takes the place of the second chat, which comes back when it is closed. */
export function layOutStage(facts: StageFacts): StageLayout {
  const { viewport, stageWidth, isSplit, isCanvasOpen } = facts;
  const isCanvasBeside = isCanvasOpen && viewport >= CANVAS_PANEL_MIN_VIEWPORT;
  return {
    mode: isCanvasBeside ? 'canvas' : isSplit ? 'split' : 'single',
    isCanvasSheet: isCanvasOpen && !isCanvasBeside,
    isChatHidden: isCanvasBeside && facts.isCanvasExpanded,
    ratio: clampSplitRatio(facts.ratio, stageWidth),
    canvasWidth:
      facts.canvasWidth === null
        ? defaultCanvasWidth(stageWidth)
        : clampCanvasWidth(facts.canvasWidth, stageWidth),
  };
}
