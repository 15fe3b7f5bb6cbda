import type { Message } from '../../../engine/records/types';
import { createStore, type Store } from '../../../engine/store';
import { countMatches, getSearchableTexts } from './countMatches';
import { findTextRanges, MAX_MATCHES, normalizeQuery } from './findTextRanges';

const MATCHES_NAME = 'tolva-find-590';
const CURRENT_MATCH_NAME = 'tolva-find-590-current';

/**
 * Highlights the matches with the CSS Custom Highlight API. Without its support, the search works
 * without colours.
 */
function highlightMatches(ranges: Range[], current: Range | undefined): void {
  if (typeof Highlight === 'undefined' || !CSS.highlights) return;
  if (ranges.length > 0) CSS.highlights.set(MATCHES_NAME, new Highlight(...ranges));
  else CSS.highlights.delete(MATCHES_NAME);
  if (current) {
    const highlight = new Highlight(current);
    highlight.priority = 1;
    CSS.highlights.set(CURRENT_MATCH_NAME, highlight);
  } else {
    CSS.highlights.delete(CURRENT_MATCH_NAME);
  }
}

/**
 * Returns the index of the next (+1) or previous (-1) match and wraps around at the ends. Returns
 * -1 if there are no matches.
 */
export function cycleIndex(index: number, length: number, step: 1 | -1): number {
  if (length <= 0) return -1;
  const from = index < 0 ? Math.min(0, -step) : index;
  return (from + step + length) % length;
}

/** A match. Its range is missing if its message is not rendered. */
interface Match {
  messageId: string;
  /** The number of this match within its message, starting at 0. */
  occurrence: number;
  range?: Range;
}

export interface ThreadFind {
  state: Store<{ index: number; count: number }>;
  search(text: string, messages: Message[]): void;
  step(by: 1 | -1): void;
  end(): void;
}

const prefix = 'message-';
const getMessageId = (element: Element) => element.id.slice(prefix.length);

function findRenderedMatches(text: string): Match[] {
  const counts = new Map<string, number>();
  let messageId = '';
  return findTextRanges(document, text).map((range) => {
    const row = range.startContainer.parentElement?.closest(`[id^="${prefix}"]`);
    if (row) messageId = getMessageId(row);
    const occurrence = counts.get(messageId) ?? 0;
    counts.set(messageId, occurrence + 1);
    return { messageId, occurrence, range };
  });
}

/**
 * Searches a whole thread. Rendered messages are searched in the page, all others by their text.
 * `reveal` renders a message. Call `search` again after that.
 */
export function createThreadFind(reveal: (messageId: string) => void): ThreadFind {
  const state = createStore({ index: -1, count: 0 });
  let query = '';
  let matches: Match[] = [];
  let current: Match | undefined;
  let lastStep: 1 | -1 = 1;
  let texts = new WeakMap<Message, string[][]>();
  /** The number of matches in messages that have been rendered before, by message id. */
  let knownCounts = new Map<string, number>();

  function estimateMatches(messages: Message[]): Match[] {
    const found: Match[] = [];
    for (const message of messages) {
      if (found.length >= MAX_MATCHES) break;
      const words = texts.get(message) ?? getSearchableTexts(message);
      texts.set(message, words);
      const length = knownCounts.get(message.id) ?? countMatches(words, query);
      for (let occurrence = 0; occurrence < length; occurrence += 1)
        found.push({ messageId: message.id, occurrence: occurrence });
    }
    return found;
  }

  function findAllMatches(text: string, messages: Message[]): Match[] {
    const shown = findRenderedMatches(text);
    const rows = new Set(
      [...document.querySelectorAll(`.message-list [id^="${prefix}"]`)].map(getMessageId),
    );
    for (const id of rows) knownCounts.set(id, 0);
    for (const { messageId, occurrence } of shown) knownCounts.set(messageId, occurrence + 1);
    const first = messages.findIndex(({ id }) => rows.has(id));
    if (first < 0) return shown;
    const last = messages.findLastIndex(({ id }) => rows.has(id));
    const before = estimateMatches(messages.slice(0, first));
    const after = estimateMatches(messages.slice(last + 1));
    return [...before, ...shown, ...after].slice(0, MAX_MATCHES);
  }

  /**
   * Returns the new index of the current match. If the match no longer exists, returns its
   * neighbour.
   */
  function findCurrent(messages: Message[]): number {
    const { index } = state.get();
    const previous = current;
    if (matches.length === 0) return -1;
    if (!previous) return index >= 0 && index < matches.length ? index : 0;
    const same = matches.findIndex(
      ({ messageId, occurrence }) =>
        messageId === previous.messageId && occurrence === previous.occurrence,
    );
    if (same >= 0) return same;
    const positions = new Map(messages.map(({ id }, at) => [id, at]));
    const at = positions.get(previous.messageId) ?? 0;
    const isAfter = ({ messageId }: Match) => (positions.get(messageId) ?? messages.length) > at;
    const next = matches.findIndex(isAfter);
    if (lastStep === 1) return Math.max(next, 0);
    return next > 0 ? next - 1 : matches.length - 1;
  }

  function selectMatch(index: number): void {
    const hit = matches[index];
    const isOther =
      hit?.messageId !== current?.messageId || hit?.occurrence !== current?.occurrence;
    const wasHidden = current !== undefined && current.range === undefined;
    current = hit;
    state.set({ index, count: matches.length });
    highlightMatches(
      matches.flatMap(({ range }) => range ?? []),
      hit?.range,
    );
    if (!hit || !(isOther || wasHidden)) return;
    reveal(hit.messageId);
    hit.range?.startContainer.parentElement?.scrollIntoView({ block: 'center' });
  }

  return {
    state,

    search(text, messages) {
      const next = normalizeQuery(text);
      if (next !== query) {
        query = next;
        knownCounts = new Map();
        current = undefined;
        lastStep = 1;
      }
      matches = query ? findAllMatches(text, messages) : [];
      selectMatch(findCurrent(messages));
    },

    step(by) {
      lastStep = by;
      current = undefined;
      selectMatch(cycleIndex(state.get().index, matches.length, by));
    },

    end() {
      query = '';
      matches = [];
      current = undefined;
      knownCounts = new Map();
      texts = new WeakMap();
      state.set({ index: -1, count: 0 });
      highlightMatches([], undefined);
    },
  };
}
