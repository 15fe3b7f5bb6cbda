import type { CanvasOpenRequest } from '../../content/canvas/artifacts';
import { openCanvas } from '../../content/canvas/openCanvas';
import { tell } from '../../engine/pageEvents';
import { readAppState } from '../appState';

const hasChat = () => document.querySelector('[data-split-stage-seq70]') !== null;

/** Shows a canvas beside the chat, to which a room or the automations give the stage back first. */
export function showCanvas(canvas: CanvasOpenRequest): void {
  const { botId, threadId } = readAppState() ?? {};
  if (!hasChat() && botId) {
    tell('tolva:tma73-select-bot', { botId, ...(threadId && { threadId }) });
  }
  const look = (looksLeft: number) => {
    // The chat begins to listen a moment after it is drawn.
    if (hasChat()) window.setTimeout(openCanvas, 60, canvas);
    else if (looksLeft > 0) window.setTimeout(look, 125, looksLeft - 1);
  };
  look(16);
}
