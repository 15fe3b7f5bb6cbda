import type { CanvasOpenRequest } from '../../content/canvas/artifacts';
import { openCanvas } from '../../content/canvas/openCanvas';
import { emitPageEvent } from '../../engine/pageEvents';
import { readAppState } from '../appState';

/** Later the person has long gone on to something else. */
const PATIENCE_MS = 10_000;

const hasChat = () => document.querySelector('[data-split-stage-seq70]') !== null;

/** Shows a canvas beside the chat, to which a room or the automations give the stage back first. */
export function showCanvas(canvas: CanvasOpenRequest): void {
  if (hasChat()) {
    openCanvas(canvas);
    return;
  }
  const changes = new MutationObserver(() => {
    if (!hasChat()) return;
    changes.disconnect();
    openCanvas(canvas);
  });
  changes.observe(document.body, { subtree: true, childList: true });
  window.setTimeout(() => changes.disconnect(), PATIENCE_MS);
  const { botId, threadId } = readAppState() ?? {};
  if (botId) emitPageEvent('tolva:tma73-select-bot', { botId, ...(threadId && { threadId }) });
}
