/*
 * Sums up what a person missed in a room, as one sentence with the names and a few shortened
 * lines, and marks the room as read on the way. Asking is therefore not repeatable: the count must
 * be taken before `catchUp` runs.
 */
import { plainWords } from '../../src/engine/plainWords';
import { phrase } from '../base/words/language';
import { inOneLine } from '../homes/threads/oneLine';
import { MessageTeller } from './describeMessages';
import type { Place } from './people';
import { catchUp, countUnread } from './reading';

const MOST_LINES = 8;
const LONGEST_LINE = 160;

interface Told {
  text: string;
  files?: { name: string }[];
}

const wordsOf = ({ text, files = [] }: Told): string =>
  [plainWords(text), ...files.map(({ name }) => `📎 ${name}`)].filter(Boolean).join(' ');

/** What was said while somebody was away: who has spoken, and how each of the last ones begins. */
export function tellMissed(place: Place) {
  const { home, room } = place;
  const count = countUnread(place);
  // The filter drops the person's own messages and those without words, so more are fetched than
  // are unread: for 5 unread, 5 * 3 + 8 = 23.
  const others = new MessageTeller(home, room)
    .latest(count * 3 + MOST_LINES)
    .filter((message) => message.authorId !== home.person && wordsOf(message));
  // Zero needs its own case, as `slice(-0)` would return the whole list.
  const unread = count > 0 ? others.slice(-count) : [];
  catchUp(place);
  // Names come from all the unread messages found, lines only from the last 8. With nothing
  // unread, `names` is empty and so is the summary.
  const names = [...new Set(unread.map(({ authorName }) => authorName))].join(', ');
  const summary = names && phrase(home, 'New messages: {count}, from {names}.', { count, names });
  const lines = unread
    .slice(-MOST_LINES)
    .map((message) => `${message.authorName}: ${inOneLine(wordsOf(message), LONGEST_LINE)}`);
  return { summary, lines };
}
