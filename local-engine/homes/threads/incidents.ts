import { phrase } from '../../base/words/language';
import { sayLine, type Wording } from '../../base/words/wording';
import type { Workspace } from '../../context';
import { findMainBot, publishBot } from '../bots/bots';
import { noteAnswer } from './inboxRows';
import { addMessage } from './messages';
import { createThread } from './threads';

const DAY = 24 * 3600_000;
/** The client knows the thread by these names. */
const TITLES = ['Problems to look at', 'Проблемы и ошибки'] as const;

export interface Incident {
  /** Names what is wrong. The same is told once a day. */
  cause: string;
  /** What has happened and what the user can do, as it stands in the catalogue. */
  text: string;
  values?: Wording['values'];
  /** The same never comes back under this cause. */
  isOnce?: true;
  /** The thread in which it went wrong waits in the inbox itself. */
  isInInbox?: boolean;
}

function wasTold(w: Workspace, botId: string, cause: string, since: number): boolean {
  const told = w.db.first(
    `SELECT 1 FROM messages JOIN threads ON threads.id = threadId
      WHERE botId = ? AND title IN (?, ?) AND at > ? AND messages.record ->> '$.incident' = ?`,
    botId,
    ...TITLES,
    since,
    cause,
  );
  return told !== undefined;
}

/** The one thread for them. When the user puts it away, the next failure begins another one. */
function openThread(w: Workspace, botId: string): string {
  const open = w.db.first<{ id: string }>(
    `SELECT id FROM threads WHERE botId = ? AND title IN (?, ?) AND archivedAt IS NULL
      ORDER BY updatedAt DESC`,
    botId,
    ...TITLES,
  );
  return open?.id ?? createThread(w, { botId, title: phrase(w, TITLES[0]) }).id;
}

/** Lets the main bot tell of a failure that nobody may have seen. */
export function reportIncident(w: Workspace, incident: Incident): void {
  const { cause, text, values, isOnce, isInInbox } = incident;
  const main = findMainBot(w);
  if (!main || wasTold(w, main.id, cause, isOnce ? 0 : w.clock.now() - DAY)) return;
  w.db.transaction(() => {
    const threadId = openThread(w, main.id);
    const wording = { text, values };
    const said = { role: 'bot', text: sayLine(w, wording), wording } as const;
    const { id } = addMessage(w, threadId, { ...said, incident: cause });
    if (!isInInbox) noteAnswer(w, main.id, threadId, id);
    publishBot(w, main.id, threadId);
  });
}
