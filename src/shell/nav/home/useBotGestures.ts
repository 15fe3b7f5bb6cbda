import { type KeyboardEvent, type MouseEvent, useCallback } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useLongPress } from './useLongPress';

/**
 * A tap opens a bot. A long press, a right click or Shift+F10 shows its actions. Both arguments
 * must be stable functions, and the result is stable too.
 */
export function useBotGestures(open: (bot: Bot) => void, showActions: (botId: string) => void) {
  const longPress = useLongPress(showActions);
  return useCallback(
    (bot: Bot) => ({
      ...longPress(bot.id),
      'aria-keyshortcuts': 'Shift+F10',
      onClick: () => open(bot),
      onContextMenu(event: MouseEvent) {
        event.preventDefault();
        showActions(bot.id);
      },
      onKeyDown(event: KeyboardEvent) {
        // Not every platform fires a context menu event for these keys.
        if (!event.shiftKey || event.key !== 'F10') return;
        event.preventDefault();
        showActions(bot.id);
      },
    }),
    [longPress, open, showActions],
  );
}

export type BotGestures = ReturnType<typeof useBotGestures>;
