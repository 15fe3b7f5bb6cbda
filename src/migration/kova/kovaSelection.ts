/*
 * Turns the user's choice into the selection for the engine and the matching bot ids, and provides
 * the search and the totals. Selecting works on the bots it is given, so callers pass the full
 * list and not the result of the search.
 */
import type { KovaBot } from './kovaRecords';

export const KOVA_SELECTION_MODES = ['single_bot', 'selected_bots', 'department', 'all'] as const;
export type KovaSelectionMode = (typeof KOVA_SELECTION_MODES)[number];

export type KovaSelection =
  | { mode: 'single_bot'; bot_id: string }
  | { mode: 'selected_bots'; bot_ids: string[] }
  | { mode: 'department'; section: string }
  | { mode: 'all' };

interface Choice {
  single: string;
  picked: readonly string[];
  section: string;
}

/**
 * Returns the selected bots, including those that the search hides, or null if none are selected.
 */
export function kovaSelection(
  mode: KovaSelectionMode,
  bots: readonly KovaBot[],
  { single, picked, section }: Choice,
): { selection: KovaSelection; ids: string[] } | null {
  // Filtering the bots keeps their order and drops chosen ids that no longer exist.
  const collectIds = (isChosen: (bot: KovaBot) => boolean) =>
    bots.filter(isChosen).map(({ id }) => id);
  const ids = {
    single_bot: () => collectIds(({ id }) => id === single),
    selected_bots: () => collectIds(({ id }) => picked.includes(id)),
    department: () => collectIds((bot) => section !== '' && bot.section === section),
    all: () => collectIds(() => true),
  }[mode]();
  if (ids.length === 0) return null;
  // Sends the filtered ids and not the picked ones: if "b" and "gone" are picked, only "b" is
  // sent.
  const selection: KovaSelection = {
    single_bot: { mode: 'single_bot' as const, bot_id: single },
    selected_bots: { mode: 'selected_bots' as const, bot_ids: ids },
    department: { mode: 'department' as const, section },
    all: { mode: 'all' as const },
  }[mode];
  return { selection, ids };
}

export function filterKovaBots(
  bots: readonly KovaBot[],
  query: string,
  section: string,
): KovaBot[] {
  // An empty search text is contained in every name, so it hides no bot.
  const searchText = query.trim().toLocaleLowerCase();
  return bots.filter(
    (bot) =>
      (!section || bot.section === section) &&
      [bot.name, bot.title ?? ''].some((text) => text.toLocaleLowerCase().includes(searchText)),
  );
}

/** Counts the selected bots and their chats. */
export function countKovaSelection(bots: readonly KovaBot[], ids: readonly string[]) {
  // Goes through the bots, so a repeated id counts once and an unknown one not at all.
  const chosen = bots.filter(({ id }) => ids.includes(id));
  return {
    bots: chosen.length,
    dialogs: chosen.reduce((sum, { threads_count }) => sum + threads_count, 0),
  };
}
