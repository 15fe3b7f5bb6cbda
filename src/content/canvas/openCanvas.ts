import { emitPageEvent } from '../../engine/pageEvents';
import type { CanvasOpenRequest } from './artifacts';

export const CANVAS_OPEN_EVENT = 'tolva:canvas-open-seq70';
export const COMPOSER_INSERT_EVENT = 'tolva:composer-insert-seq70';
export const SECOND_OPINION_EVENT = 'tolva:second-opinion-seq70';
export const SPLIT_TOGGLE_EVENT = 'tolva:split-toggle-seq70';
export const SPLIT_STATE_EVENT = 'tolva:split-state-seq70';

/** Minimum window widths, in pixels, for showing the canvas or a second chat beside the chat. */
export const CANVAS_PANEL_MIN_VIEWPORT = 1024;
export const SPLIT_MIN_VIEWPORT = 1100;

/** Opens an artifact in the canvas. */
export function openCanvas(request: CanvasOpenRequest): void {
  emitPageEvent(CANVAS_OPEN_EVENT, request);
}
