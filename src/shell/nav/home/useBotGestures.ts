import { type KeyboardEvent, type MouseEvent, useCallback } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useLongPress } from './useLongPress';

/**
 * A tap opens a bot; holding it, a right click or the keys of a context menu show what can be done
 * with it. Neither argument may change. The result never does.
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
        // Not every platform makes a context menu of these keys.
        if (!event.shiftKey || event.key !== 'F10') return;
        event.preventDefault();
        showActions(bot.id);
      },
    }),
    [longPress, open, showActions],
  );
}

export type BotGestures = ReturnType<typeof useBotGestures>;
