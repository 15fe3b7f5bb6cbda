import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import type { FeedRow } from '../message/feedRows';

/**
 * Returns the first bot message that arrived after the `known` ones while the reader was not at
 * the end. `ids` contains all messages, `fromBots` only those of bots.
 */
export function findFirstUnseen(
  unseenId: string | null,
  known: string[],
  { ids, fromBots }: { ids: string[]; fromBots: string[] },
  isFollowing: boolean,
): string | null {
  if (unseenId !== null && fromBots.includes(unseenId)) return unseenId;
  if (isFollowing || unseenId !== null) return null;
  // Older messages may have been added too, by scrolling up or by the first load of the thread.
  // They do not count as new.
  const last = ids.indexOf(known.at(-1) ?? '');
  if (last < 0) return null;
  const newer = new Set(ids.slice(last + 1));
  return fromBots.find((id) => newer.has(id)) ?? null;
}

export const countFrom = (ids: string[], id: string | null): number =>
  id !== null && ids.includes(id) ? ids.length - ids.indexOf(id) : 0;

const DIVIDER_VISIBLE_MS = 420;
const DIVIDER_FADE_MS = 2600;

interface UnseenMessages {
  unseenId: string | null;
  unseenCount: number;
  dividerLeaving: boolean;
}

/** The bot messages that have arrived while the reader was scrolled up. */
export function useUnseenMessages(rows: FeedRow[], isLoading: boolean): UnseenMessages {
  const { engine, feed } = useChat();
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const isAway = useStore(feed.position, (state) => state.isJumpShown);
  const [unseenId, setUnseenId] = useState<string | null>(null);
  const [dividerLeaving, setLeaving] = useState(false);
  const known = useRef({ threadId: '', ids: [] as string[] });
  const all = useMemo(() => {
    const messages = rows.flatMap(({ message }) => message ?? []);
    const idsOf = (list: typeof messages) => list.map(({ id }) => id);
    return {
      ids: idsOf(messages),
      fromBots: idsOf(messages.filter(({ role }) => role !== 'user')),
    };
  }, [rows]);
  const unseenCount = countFrom(all.fromBots, unseenId);

  useLayoutEffect(() => {
    const previous = known.current;
    const isFollowing = feed.isFollowing();
    const isSameThread = previous.threadId === threadId && !isLoading;
    known.current = { threadId, ids: all.ids };
    setUnseenId((id) =>
      isSameThread ? findFirstUnseen(id, previous.ids, all, isFollowing) : null,
    );
  }, [feed, threadId, all, isLoading]);

  useLayoutEffect(() => feed.position.set({ unseenCount }), [feed, unseenCount]);

  useEffect(() => {
    if (unseenId === null || isAway) return;
    const timers = [
      setTimeout(() => setLeaving(true), DIVIDER_VISIBLE_MS),
      setTimeout(() => setUnseenId(null), DIVIDER_VISIBLE_MS + DIVIDER_FADE_MS),
    ];
    return () => {
      for (const timer of timers) clearTimeout(timer);
      setLeaving(false);
    };
  }, [unseenId, isAway]);

  return { unseenId, unseenCount, dividerLeaving };
}
