import { translate } from '../../base/texts/language';
import { formatMarkdown, type TranslatableText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { findMainBot, publishBot } from '../bots/bots';
import { addAnswerToInbox } from './inboxRows';
import { addMessage } from './messages';
import { createThread } from './threads';

const DAY = 24 * 3600_000;
/** The client recognises the thread by these titles. */
const TITLES = ['Problems to look at', 'Проблемы и ошибки'] as const;

export interface Incident {
  /** Identifies the problem. The same cause is reported only once a day. */
  cause: string;
  /** What has happened and what the user can do. The text is a key of the translations. */
  text: string;
  values?: TranslatableText['values'];
  /** Reports this cause only once, and not every day. */
  isOnce?: true;
  /** Whether the thread with the failure is in the inbox already. */
  isInInbox?: boolean;
}

function wasReported(w: Workspace, botId: string, cause: string, since: number): boolean {
  const report = w.db.first(
    `SELECT 1 FROM messages JOIN threads ON threads.id = threadId
      WHERE botId = ? AND title IN (?, ?) AND at > ? AND messages.record ->> '$.incident' = ?`,
    botId,
    ...TITLES,
    since,
    cause,
  );
  return report !== undefined;
}

/** All incidents are reported in one thread. If the user has archived it, a new one is created. */
function openIncidentThread(w: Workspace, botId: string): string {
  const open = w.db.first<{ id: string }>(
    `SELECT id FROM threads WHERE botId = ? AND title IN (?, ?) AND archivedAt IS NULL
      ORDER BY updatedAt DESC`,
    botId,
    ...TITLES,
  );
  return open?.id ?? createThread(w, { botId, title: translate(w, TITLES[0]) }).id;
}

/** Lets the main bot report a failure that the user may not have seen. */
export function reportIncident(w: Workspace, incident: Incident): void {
  const { cause, text, values, isOnce, isInInbox } = incident;
  const main = findMainBot(w);
  if (!main || wasReported(w, main.id, cause, isOnce ? 0 : w.clock.now() - DAY)) return;
  w.db.transaction(() => {
    const threadId = openIncidentThread(w, main.id);
    const wording = { text, values };
    const message = { role: 'bot', text: formatMarkdown(w, wording), wording } as const;
    const { id } = addMessage(w, threadId, { ...message, incident: cause });
    if (!isInInbox) addAnswerToInbox(w, main.id, threadId, id);
    publishBot(w, main.id, threadId);
  });
}
