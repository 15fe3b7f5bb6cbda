/*
 * Holds the matches of one query over a whole thread and moves a current match through them. A
 * search reads the drawn messages from the page and estimates those before and after them from
 * their text, then joins the three parts in thread order. The current match is found again by
 * message and number, not by index, because estimates change once messages are drawn. Choosing a
 * match updates the store, paints the matches and asks for the message to be revealed; scrolling
 * needs a range, so it may have to wait for the next search.
 */
import type { Message } from '../../../engine/records/types';
import { createStore, type Store } from '../../../engine/store';
import { countMatches, readableTexts } from './countInText';
import { cycleIndex } from './cycleIndex';
import { asQuery, findTextRanges, mostMatches } from './findTextRanges';
import { paintMatches } from './paintMatches';

/** One match. Those in messages that do not stand in the page have no range yet. */
interface Hit {
  messageId: string;
  /** Which of the message's matches it is. */
  nth: number;
  /**
   * Set only for drawn matches; its absence is what tells that a match cannot be scrolled to yet.
   */
  range?: Range;
}

export interface ThreadFind {
  state: Store<{ index: number; count: number }>;
  search(text: string, messages: Message[]): void;
  step(by: 1 | -1): void;
  end(): void;
}

const prefix = 'message-';
const idOf = (element: Element) => element.id.slice(prefix.length);

function findShownHits(text: string): Hit[] {
  const counts = new Map<string, number>();
  let messageId = '';
  return findTextRanges(document, text).map((range) => {
    const row = range.startContainer.parentElement?.closest(`[id^="${prefix}"]`);
    // A range without a message row around it is counted with the message of the range before it.
    if (row) messageId = idOf(row);
    const nth = counts.get(messageId) ?? 0;
    counts.set(messageId, nth + 1);
    return { messageId, nth, range };
  });
}

/**
 * Finds a text in the whole thread. What stands in the page is searched as it is drawn, the rest
 * by its words; `reveal` brings a message into the page, after which `search` is to be called again.
 */
export function createThreadFind(reveal: (messageId: string) => void): ThreadFind {
  const state = createStore({ index: -1, count: 0 });
  let query = '';
  let hits: Hit[] = [];
  let current: Hit | undefined;
  let lastStep: 1 | -1 = 1;
  // The keys are the message objects, so a replaced message is read afresh. The texts do not
  // depend on the query and stay valid when it changes.
  let texts = new WeakMap<Message, string[][]>();
  /** What messages that were drawn once have shown to hold. */
  let counted = new Map<string, number>();

  function hiddenHits(messages: Message[]): Hit[] {
    const found: Hit[] = [];
    for (const message of messages) {
      // The limit is checked between messages, so the list can grow beyond it; findHits cuts the
      // joined list to size.
      if (found.length >= mostMatches) break;
      const words = texts.get(message) ?? readableTexts(message);
      texts.set(message, words);
      // A count taken from the drawn message wins over the estimate, which may be too high.
      const length = counted.get(message.id) ?? countMatches(words, query);
      for (let nth = 0; nth < length; nth += 1) found.push({ messageId: message.id, nth });
    }
    return found;
  }

  function findHits(text: string, messages: Message[]): Hit[] {
    const shown = findShownHits(text);
    const rows = new Set(
      [...document.querySelectorAll(`.message-list [id^="${prefix}"]`)].map(idOf),
    );
    // The zeros must come first: a drawn message without matches is then remembered as empty. The
    // next loop overwrites them, and as the numbers rise within a message, the last one plus 1 is
    // its count.
    for (const id of rows) counted.set(id, 0);
    for (const { messageId, nth } of shown) counted.set(messageId, nth + 1);
    const first = messages.findIndex(({ id }) => rows.has(id));
    if (first < 0) return shown;
    // Everything from the first to the last drawn message is taken from the page, so a message
    // between them that is not drawn adds no matches.
    const last = messages.findLastIndex(({ id }) => rows.has(id));
    const before = hiddenHits(messages.slice(0, first));
    const after = hiddenHits(messages.slice(last + 1));
    return [...before, ...shown, ...after].slice(0, mostMatches);
  }

  /** Where the current match is now, or the one next to the place where it was expected. */
  function findCurrent(messages: Message[]): number {
    const { index } = state.get();
    const wanted = current;
    if (hits.length === 0) return -1;
    // After a step or a new query there is no match to look for, so the old index stays if it
    // still fits.
    if (!wanted) return index >= 0 && index < hits.length ? index : 0;
    const same = hits.findIndex(
      ({ messageId, nth }) => messageId === wanted.messageId && nth === wanted.nth,
    );
    if (same >= 0) return same;
    const place = new Map(messages.map(({ id }, at) => [id, at]));
    const at = place.get(wanted.messageId) ?? 0;
    const isAfter = ({ messageId }: Hit) => (place.get(messageId) ?? messages.length) > at;
    const next = hits.findIndex(isAfter);
    // The match has vanished. Going forward takes the first match in a later message, or wraps to
    // 0. Going back takes the one before that: with matches in m0, m1, m1 and m3 and the lost one
    // in m4, no later match exists and index 3 is chosen.
    if (lastStep === 1) return Math.max(next, 0);
    return next > 0 ? next - 1 : hits.length - 1;
  }

  function goTo(index: number): void {
    const hit = hits[index];
    const isOther = hit?.messageId !== current?.messageId || hit?.nth !== current?.nth;
    // Must be read before current is replaced. It lets a match that was revealed without a range
    // be scrolled to once a later search finds it drawn.
    const wasHidden = current !== undefined && current.range === undefined;
    current = hit;
    state.set({ index, count: hits.length });
    paintMatches(
      hits.flatMap(({ range }) => range ?? []),
      hit?.range,
    );
    if (!hit || !(isOther || wasHidden)) return;
    reveal(hit.messageId);
    hit.range?.startContainer.parentElement?.scrollIntoView({ block: 'center' });
  }

  return {
    state,

    search(text, messages) {
      const next = asQuery(text);
      // Repeating the same query keeps the counts and the current match, so a search after a
      // reveal continues where it was.
      if (next !== query) {
        query = next;
        counted = new Map();
        current = undefined;
        lastStep = 1;
      }
      hits = query ? findHits(text, messages) : [];
      goTo(findCurrent(messages));
    },

    step(by) {
      lastStep = by;
      // Without a current match, goTo treats the target as a different one, so even a thread with
      // a single match scrolls back to it.
      current = undefined;
      goTo(cycleIndex(state.get().index, hits.length, by));
    },

    end() {
      query = '';
      hits = [];
      current = undefined;
      counted = new Map();
      texts = new WeakMap();
      state.set({ index: -1, count: 0 });
      paintMatches([], undefined);
    },
  };
}
