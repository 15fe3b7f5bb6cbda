/** In pixels. */
export const CANVAS_MIN_WIDTH = 320;
/** So much the chat keeps beside the canvas. */
export const CANVAS_CHAT_RESERVE = 360;

/** The width that a stage of this width can give to the canvas. */
export function clampCanvasWidth(wanted: number, stageWidth: number): number {
  const most = Math.max(CANVAS_MIN_WIDTH, stageWidth - CANVAS_CHAT_RESERVE);
  return Math.round(Math.min(most, Math.max(CANVAS_MIN_WIDTH, wanted)));
}

export const defaultCanvasWidth = (stageWidth: number): number =>
  clampCanvasWidth(stageWidth * 0.48, stageWidth);
