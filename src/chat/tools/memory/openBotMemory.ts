import { clickSelector } from '../messages/menu/clickSelector';

/** Shows the facts that the bot keeps. While it has none, its memory stands in a window. */
export function openBotMemory(openWindow: () => void): void {
  if (!clickSelector('[data-memory-pill-seq69]')) openWindow();
}
