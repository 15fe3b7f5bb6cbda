import type { Message } from '../../engine/records/types';
import type { StoppedPartial } from '../../shell/engineState/types';
import { groupConsecutive } from '../activity/groupConsecutive';
import type { ToolActivityMode } from '../activity/toolMode';
import { chooseRenderer, isFoldedStep, type MessageRenderer } from './chooseRenderer';

/** One line of the feed: a message, an answer that still grows, or one that was stopped. */
export interface FeedRow {
  /** Stays the same when the finished message takes the place of the draft. */
  key: string;
  as: MessageRenderer;
  message?: Message;
  draftKey?: string;
  partial?: StoppedPartial;
  /** The time of a row that is the first of its day. */
  startsDay?: number;
  /** The answer stands below its steps, which name the author already. */
  isContinued: boolean;
}

const runsOf = new WeakMap<Message[], Map<string, Message[] | null>>();

/** The runs of tool steps of a whole thread, counted once for each change of its messages. */
export function stepRuns(messages: Message[]): Map<string, Message[] | null> {
  const known = runsOf.get(messages);
  if (known) return known;
  const runs = groupConsecutive(messages, isFoldedStep);
  runsOf.set(messages, runs);
  return runs;
}

const dayOf = (at: number) => new Date(at).toDateString();

const authorOf = (message?: Message) =>
  `${message?.role === 'user' ? 'user' : 'bot'}:${message?.fromName ?? ''}`;

/** Notices and cards bear no name, so that whoever speaks after them is named again. */
const namesAuthor: MessageRenderer[] = ['message', 'run'];

interface FeedRowsInput {
  /** The messages that stand in the page. */
  messages: Message[];
  /** All messages of the thread. */
  thread: Message[];
  /** There are older ones that have not been loaded. */
  hasEarlier?: boolean;
  draftKeys: string[];
  stopped?: StoppedPartial[];
  mode: ToolActivityMode;
  now: number;
}

export function feedRows(input: FeedRowsInput): FeedRow[] {
  const { messages, thread, hasEarlier, draftKeys, stopped = [], mode, now } = input;
  const runs = stepRuns(thread);
  const keys = new Set<string>();
  const rows: FeedRow[] = [];
  // Whether the oldest message begins its day is not known before the one above it has come. A line
  // that went again would move the text of whoever reads at the very top.
  let day = hasEarlier && messages[0] ? dayOf(messages[0].at) : '';
  let author = '';

  const add = (as: MessageRenderer, key: string, at: number, entry: Partial<FeedRow>) => {
    const isNewDay = dayOf(at) !== day;
    const by = namesAuthor.includes(as) ? authorOf(entry.message) : '';
    rows.push({
      key,
      as,
      ...entry,
      ...(isNewDay && { startsDay: at }),
      isContinued: by !== '' && by === author && !isNewDay,
    });
    keys.add(key);
    day = dayOf(at);
    // An answer shares the name above its steps. The small sign of a hand-over does not come between.
    if (as !== 'handoff') author = as === 'run' ? by : '';
  };

  const addMessage = (message: Message) => {
    const as = chooseRenderer(message, mode);
    if (as === null || (as === 'run' && !runs.get(message.id))) return;
    const { id, at, itemId, sendId } = message;
    const key = (message.role === 'user' ? sendId : itemId) ?? id;
    add(as, keys.has(key) ? id : key, at, { message });
  };

  const addStopped = (afterId?: string) => {
    for (const partial of stopped) {
      const { id, draftKey = id, at } = partial;
      if (partial.afterId === afterId) add('message', draftKey, at, { partial });
    }
  };

  addStopped();
  for (const message of messages) {
    addMessage(message);
    addStopped(message.id);
  }
  for (const draftKey of draftKeys) {
    if (!keys.has(draftKey)) add('message', draftKey, now, { draftKey });
  }
  return rows;
}
