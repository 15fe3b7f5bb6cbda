import { useEffect, useState } from 'react';
import { emitPageEvent, onPageEvents } from '../engine/pageEvents';
import { asRecord, nonEmptyText } from '../engine/records/coerce';
import type { Bot } from '../engine/records/types';
import { shareMark } from '../sharing/guest/share';
import { useStore } from '../shell/kit/useStore';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { type BotSummary, keepAppState } from './appState';

export const summarizeBots = (bots: readonly Bot[]): BotSummary[] =>
  bots.map((bot) => {
    const { id, name, color, busy, isDefault } = bot;
    const mark = shareMark(bot);
    return { id, name, color, busy, isDefault, ...(mark && { badge: mark.text }) };
  });

/** The workspace's end of the line to the frame around it: tells how it is, and does as asked. */
export function TmaAppBridge() {
  const { engine, navigation } = useWorkspace();
  const authPhase = useStore(engine, (state) => state.authPhase);
  const bots = useStore(engine, (state) => state.bots);
  const botId = useStore(engine, (state) => state.selection?.botId ?? null);
  const threadId = useStore(engine, (state) => state.selection?.threadId ?? null);
  const [wanted, setWanted] = useState<{ botId: string; threadId: string | null } | null>(null);

  useEffect(
    () =>
      onPageEvents({
        'tolva:tma73-select-bot': (detail) => {
          const asked = asRecord(detail);
          const id = nonEmptyText(asked.botId);
          if (id) setWanted({ botId: id, threadId: nonEmptyText(asked.threadId) });
        },
        'tolva:tma73-open-inbox': navigation.openInbox,
      }),
    [navigation],
  );

  // The bots may still be on their way.
  useEffect(() => {
    const bot = wanted && bots.find(({ id }) => id === wanted.botId);
    if (!bot) return;
    engine.selectThread(bot.id, wanted.threadId ?? bot.mainThreadId ?? bot.threadId);
    setWanted(null);
  }, [wanted, bots, engine]);

  useEffect(() => {
    const state = { authPhase, bots: summarizeBots(bots), botId, threadId };
    keepAppState(state);
    emitPageEvent('tolva:tma73-state', state);
  }, [authPhase, bots, botId, threadId]);

  return null;
}
