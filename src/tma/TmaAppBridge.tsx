/*
 * Carries requests from page events into the engine and publishes a summary of the engine's state.
 * A request to select a bot waits in component state until that bot is in the list, then goes to
 * `selectThread` and is cleared. Changes of the phase, the bots or the selection are saved and
 * then announced as an event. The component itself draws nothing.
 */
import { useEffect, useState } from 'react';
import { emitPageEvent, onPageEvents } from '../engine/pageEvents';
import { asRecord, nonEmptyText } from '../engine/records/coerce';
import type { Bot } from '../engine/records/types';
import { getShareBadge } from '../sharing/guest/shareDetails';
import { useStore } from '../shell/kit/useStore';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { type BotSummary, saveAppState } from './appState';

export const summarizeBots = (bots: readonly Bot[]): BotSummary[] =>
  bots.map((bot) => {
    const { id, name, color, busy, isDefault } = bot;
    const mark = getShareBadge(bot);
    // Spreading an empty `mark` adds nothing, so bots without a share badge have no `badge` key.
    return { id, name, color, busy, isDefault, ...(mark && { badge: mark.text }) };
  });

/**
 * The workspace's side of the connection to the Mini App around it. It publishes the state of the
 * workspace and handles requests.
 */
export function TmaAppBridge() {
  const { engine, navigation } = useWorkspace();
  const authPhase = useStore(engine, (state) => state.authPhase);
  const bots = useStore(engine, (state) => state.bots);
  const botId = useStore(engine, (state) => state.selection?.botId ?? null);
  const threadId = useStore(engine, (state) => state.selection?.threadId ?? null);
  // There is one slot, so a newer request replaces one that is still waiting.
  const [requested, setRequested] = useState<{ botId: string; threadId: string | null } | null>(
    null,
  );

  useEffect(
    () =>
      onPageEvents({
        'tolva:tma73-select-bot': (detail) => {
          const fields = asRecord(detail);
          const id = nonEmptyText(fields.botId);
          if (id) setRequested({ botId: id, threadId: nonEmptyText(fields.threadId) });
        },
        'tolva:tma73-open-inbox': navigation.openInbox,
      }),
    [navigation],
  );

  // Opens the requested bot once the bots are loaded.
  useEffect(() => {
    const bot = requested && bots.find(({ id }) => id === requested.botId);
    // An unknown bot leaves the request in place, and the effect tries again when `bots` changes.
    if (!bot) return;
    engine.selectThread(bot.id, requested.threadId ?? bot.mainThreadId ?? bot.threadId);
    // Without this, each later change of `bots` would select the same thread again and undo the
    // user's own choice.
    setRequested(null);
  }, [requested, bots, engine]);

  useEffect(() => {
    const state = { authPhase, bots: summarizeBots(bots), botId, threadId };
    // Saving comes first, so a listener that reads the saved state during the event finds the new
    // one.
    saveAppState(state);
    emitPageEvent('tolva:tma73-state', state);
  }, [authPhase, bots, botId, threadId]);

  return null;
}
