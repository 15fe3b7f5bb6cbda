/** Something that stands open, and what closes it. */
export interface Way {
  /** The newest has the highest. */
  order: number;
  goBack: () => void;
}

/** What an entry of this page in the browser's history stands for. */
interface Entry {
  /** Its number among the entries of this page. */
  at: number;
  /** How many entries right below it show the same place: so many windows Back can close. */
  depth: number;
  /** What is shown below all windows. */
  place?: string | undefined;
}

const readEntry = (state: unknown): Entry => ({ at: 0, depth: 0, ...(state as Entry | null) });

/**
 * Knows what stands open on the page, and keeps an entry in the browser's history for each, so that
 * Back has something to give up. Whatever entry Back arrives at, it closes what lies on top; only with
 * nothing open it leads to the place that was shown before.
 *
 * What is closed otherwise leaves its entry behind: taking it out at once could break off a navigation
 * that has just begun. The next window or place takes it, or Back passes over it.
 */
export function createWayBack(
  history: Pick<History, 'state' | 'pushState' | 'replaceState' | 'back'>,
  /** Leads to a place; false when it is no longer there. */
  show: (place: string) => boolean,
) {
  const ways: Way[] = [];
  let now = readEntry(history.state);
  let shown: string | undefined;
  /** Whether nothing lies ahead. Otherwise a new entry has to cut off what Forward would lead to. */
  let isLast = false;

  function write(how: 'pushState' | 'replaceState', change: Partial<Entry>): void {
    now = { ...now, ...change };
    history[how]({ ...history.state, ...now }, '');
  }

  function push(change: Partial<Entry>): void {
    write('pushState', { at: now.at + 1, ...change });
    isLast = true;
  }

  function keepEntries(): void {
    while (now.depth < ways.length) push({ depth: now.depth + 1 });
  }

  return {
    /** Gives what to call once it is closed. */
    open(way: Way): () => void {
      ways.push(way);
      ways.sort((one, other) => one.order - other.order);
      if (!isLast) push({ depth: now.depth + 1 });
      keepEntries();
      return () => {
        ways.splice(ways.indexOf(way), 1);
      };
    },

    /** Another place is shown, by whatever way. */
    showPlace(place: string): void {
      if (place === shown) return;
      const isFirst = shown === undefined;
      shown = place;
      // The entry of a window is taken: from most of them one goes on to another place.
      if (isFirst || (isLast && now.depth > 0)) write('replaceState', { place, depth: 0 });
      else push({ place, depth: 0 });
    },

    /** The browser has gone to another entry of this page. */
    arrive(state: unknown): void {
      const before = now;
      now = readEntry(state);
      isLast = false;
      const steps = before.at - now.at;
      if (ways.length > 0) {
        // Two quick presses may arrive as one.
        if (steps > 0) for (const way of ways.slice(-steps).reverse()) way.goBack();
        write('replaceState', { place: shown });
        // Something may have refused to close.
        setTimeout(keepEntries);
        return;
      }
      const { place } = now;
      if (place !== undefined && place !== shown && show(place)) shown = place;
      else if (steps > 0) history.back();
    },
  };
}
