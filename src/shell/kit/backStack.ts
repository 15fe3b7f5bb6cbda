/** An open dialog or page, and the function that closes it. */
export interface BackHandler {
  /** A dialog that was opened later has a higher number. */
  order: number;
  goBack: () => void;
}

/** What an entry of the browser's history stands for. It is stored in `history.state`. */
interface HistoryEntry {
  /** The position among the history entries of this page. */
  at: number;
  /**
   * The number of entries directly below this one that show the same place. Back can close that
   * many dialogs.
   */
  depth: number;
  /** The place behind all dialogs, such as the id of a thread. */
  place?: string | undefined;
}

const readHistoryEntry = (state: unknown): HistoryEntry => ({
  at: 0,
  depth: 0,
  ...(state as HistoryEntry | null),
});

/**
 * Lets Back close the topmost dialog. Each open dialog has an entry in the browser's history.
 * Whichever entry Back reaches, the topmost dialogs close. If no dialog is open, Back leads to
 * the previous place. A dialog that is closed in another way leaves its entry behind, because
 * removing it at once could interrupt a navigation that has just started. The next dialog or
 * place reuses the entry, or Back skips it.
 */
export function createBackStack(
  history: Pick<History, 'state' | 'pushState' | 'replaceState' | 'back'>,
  /** Opens a place. Returns false if it no longer exists. */
  show: (place: string) => boolean,
) {
  const handlers: BackHandler[] = [];
  let current = readHistoryEntry(history.state);
  let shownPlace: string | undefined;
  /**
   * Whether the current entry is the last one in the browser's history. Otherwise, a new entry
   * has to replace the entries after it.
   */
  let isLast = false;

  function write(how: 'pushState' | 'replaceState', change: Partial<HistoryEntry>): void {
    current = { ...current, ...change };
    history[how]({ ...history.state, ...current }, '');
  }

  function push(change: Partial<HistoryEntry>): void {
    write('pushState', { at: current.at + 1, ...change });
    isLast = true;
  }

  function addMissingEntries(): void {
    while (current.depth < handlers.length) push({ depth: current.depth + 1 });
  }

  return {
    /** Registers an open dialog. Returns a function to call once the dialog has closed. */
    open(handler: BackHandler): () => void {
      handlers.push(handler);
      handlers.sort((one, other) => one.order - other.order);
      if (!isLast) push({ depth: current.depth + 1 });
      addMissingEntries();
      return () => {
        handlers.splice(handlers.indexOf(handler), 1);
      };
    },

    /** Call it when another place is shown. */
    showPlace(place: string): void {
      if (place === shownPlace) return;
      const isFirst = shownPlace === undefined;
      shownPlace = place;
      // Reuses the entry of a dialog, because most dialogs close when they lead to another place.
      if (isFirst || (isLast && current.depth > 0)) write('replaceState', { place, depth: 0 });
      else push({ place, depth: 0 });
    },

    /** Call it when the browser has moved to another history entry of this page. */
    onPopState(state: unknown): void {
      const before = current;
      current = readHistoryEntry(state);
      isLast = false;
      const steps = before.at - current.at;
      if (handlers.length > 0) {
        // Two quick presses of Back may arrive as one event.
        if (steps > 0) for (const handler of handlers.slice(-steps).reverse()) handler.goBack();
        write('replaceState', { place: shownPlace });
        // If a dialog has refused to close, it needs its history entry again.
        setTimeout(addMissingEntries);
        return;
      }
      const { place } = current;
      if (place !== undefined && place !== shownPlace && show(place)) shownPlace = place;
      else if (steps > 0) history.back();
    },
  };
}
