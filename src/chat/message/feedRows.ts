import type { Message } from '../../engine/records/types';
import type { StoppedPartial } from '../../shell/engineState/types';
import type { ToolActivityMode } from '../activity/toolMode';
import { chooseRenderer, isGroupedStep, type MessageRenderer } from './chooseRenderer';

/**
 * Groups consecutive matching messages. Maps the id of the first message to the whole group, and
 * the ids of the others to null.
 */
export function groupConsecutive(
  messages: Message[],
  matches: (message: Message) => boolean,
): Map<string, Message[] | null> {
  const runs = new Map<string, Message[] | null>();
  let run: Message[] | null = null;
  for (const message of messages) {
    if (!matches(message)) {
      run = null;
    } else if (run) {
      run.push(message);
      runs.set(message.id, null);
    } else {
      run = [message];
      runs.set(message.id, run);
    }
  }
  return runs;
}

/** One row of the feed: a message, an answer that is being written, or a stopped answer. */
export interface FeedRow {
  /** Does not change when the finished message replaces its draft. */
  key: string;
  as: MessageRenderer;
  message?: Message;
  draftKey?: string;
  partial?: StoppedPartial;
  /** Set for the first row of a day: the time of its message. */
  startsDay?: number;
  /** The row directly above belongs to the same author, so the name is not repeated. */
  isContinued: boolean;
}

const stepGroupsByThread = new WeakMap<Message[], Map<string, Message[] | null>>();

/**
 * Returns the groups of consecutive tool steps in a thread, by message id. The result is cached
 * until the messages change.
 */
export function getStepGroups(messages: Message[]): Map<string, Message[] | null> {
  const cached = stepGroupsByThread.get(messages);
  if (cached) return cached;
  const groups = groupConsecutive(messages, isGroupedStep);
  stepGroupsByThread.set(messages, groups);
  return groups;
}

const getDay = (at: number) => new Date(at).toDateString();

const getAuthorKey = (message?: Message) =>
  `${message?.role === 'user' ? 'user' : 'bot'}:${message?.fromName ?? ''}`;

/** Only these rows show the author's name. After any other row the name is shown again. */
const renderersWithAuthor: MessageRenderer[] = ['message', 'run'];

interface FeedRowsInput {
  /** The messages to render. */
  messages: Message[];
  /** All messages of the thread. */
  thread: Message[];
  /** The engine has older messages that are not loaded. */
  hasEarlier?: boolean;
  draftKeys: string[];
  stopped?: StoppedPartial[];
  mode: ToolActivityMode;
  now: number;
}

export function buildFeedRows(input: FeedRowsInput): FeedRow[] {
  const { messages, thread, hasEarlier, draftKeys, stopped = [], mode, now } = input;
  const stepGroups = getStepGroups(thread);
  const keys = new Set<string>();
  const rows: FeedRow[] = [];
  // It is unknown whether the oldest loaded message is the first of its day. A date line that
  // disappears again would move the text for a reader at the top.
  let day = hasEarlier && messages[0] ? getDay(messages[0].at) : '';
  let author = '';

  const add = (as: MessageRenderer, key: string, at: number, entry: Partial<FeedRow>) => {
    const isNewDay = getDay(at) !== day;
    const rowAuthor = renderersWithAuthor.includes(as) ? getAuthorKey(entry.message) : '';
    rows.push({
      key,
      as,
      ...entry,
      ...(isNewDay && { startsDay: at }),
      isContinued: rowAuthor !== '' && rowAuthor === author && !isNewDay,
    });
    keys.add(key);
    day = getDay(at);
    // An answer shares the name that is shown above its steps. A handoff between them does not
    // change this.
    if (as !== 'handoff') author = as === 'run' ? rowAuthor : '';
  };

  const addMessage = (message: Message) => {
    const as = chooseRenderer(message, mode);
    if (as === null || (as === 'run' && !stepGroups.get(message.id))) return;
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
