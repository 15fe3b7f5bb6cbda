/** The minimum width of the canvas in pixels. */
export const CANVAS_MIN_WIDTH = 320;
/** The minimum width of the chat beside the canvas, in pixels. */
export const CANVAS_CHAT_RESERVE = 360;

/** Limits the width of the canvas so that the chat beside it keeps its minimum width. */
export function clampCanvasWidth(width: number, stageWidth: number): number {
  const maxWidth = Math.max(CANVAS_MIN_WIDTH, stageWidth - CANVAS_CHAT_RESERVE);
  return Math.round(Math.min(maxWidth, Math.max(CANVAS_MIN_WIDTH, width)));
}

export const defaultCanvasWidth = (stageWidth: number): number =>
  clampCanvasWidth(stageWidth * 0.48, stageWidth);
