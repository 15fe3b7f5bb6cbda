import type { CanvasOpenRequest } from '../../content/canvas/artifacts';
import { openCanvas } from '../../content/canvas/openCanvas';
import { emitPageEvent } from '../../engine/pageEvents';
import { readAppState } from '../appState';

/** After this time the user is probably doing something else, so the canvas does not open. */
const CHAT_TIMEOUT_MS = 10_000;

const hasChat = () => document.querySelector('[data-split-stage-seq70]') !== null;

/**
 * Opens a canvas beside the chat. If a room or the automations replace the chat, it first returns
 * to the chat.
 */
export function showCanvas(canvas: CanvasOpenRequest): void {
  if (hasChat()) {
    openCanvas(canvas);
    return;
  }
  const observer = new MutationObserver(() => {
    if (!hasChat()) return;
    observer.disconnect();
    openCanvas(canvas);
  });
  observer.observe(document.body, { subtree: true, childList: true });
  window.setTimeout(() => observer.disconnect(), CHAT_TIMEOUT_MS);
  const { botId, threadId } = readAppState() ?? {};
  if (botId) emitPageEvent('tolva:tma73-select-bot', { botId, ...(threadId && { threadId }) });
}
