import { translate } from '../../base/texts/language';
import { formatMarkdown, type TranslatableText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { findMainBot, publishBot } from '../bots/bots';
import { addAnswerToInbox, publishInbox } from './inboxRows';
import { addMessage, changeMessage } from './messages';
import { applyThreadRequest } from './threadRequest';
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
  /** If the cause was reported already, `values.count` is added to the count of that report. */
  isCounted?: true;
  /** Whether the thread with the failure is in the inbox already. */
  isInInbox?: boolean;
}

const findReport = (w: Workspace, botId: string, cause: string, since: number) =>
  w.db.first<{ id: string; threadId: string }>(
    `SELECT messages.id, threadId FROM messages JOIN threads ON threads.id = threadId
      WHERE botId = ? AND title IN (?, ?) AND at > ? AND messages.record ->> '$.incident' = ?`,
    botId,
    ...TITLES,
    since,
    cause,
  );

function addToCount(
  w: Workspace,
  { id, threadId }: { id: string; threadId: string },
  { text, values }: Incident,
): void {
  changeMessage(w, threadId, id, ({ wording: earlier }) => {
    const count = Number(earlier?.values?.count ?? 0) + Number(values?.count);
    const wording = { text, values: { ...values, count } };
    return { text: formatMarkdown(w, wording), wording };
  });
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
  const { cause, text, values, isOnce, isCounted, isInInbox } = incident;
  const main = findMainBot(w);
  if (!main) return;
  const earlier = findReport(w, main.id, cause, isOnce ? 0 : w.clock.now() - DAY);
  if (earlier) {
    if (isCounted) addToCount(w, earlier, incident);
    return;
  }
  w.db.transaction(() => {
    const threadId = openIncidentThread(w, main.id);
    const wording = { text, values };
    const message = { role: 'bot', text: formatMarkdown(w, wording), wording } as const;
    const { id } = addMessage(w, threadId, { ...message, incident: cause });
    if (!isInInbox) addAnswerToInbox(w, main.id, threadId, id);
    publishBot(w, main.id, threadId);
  });
}

/**
 * Replaces the text of all reports whose cause starts with `causes`, because their problem is
 * solved. The new text can use the values of the report. A thread without another problem is
 * archived, unless the user has written in it.
 */
export function settleIncidents(w: Workspace, causes: string, text: string): void {
  const reports = w.db.all<{ id: string; threadId: string }>(
    `SELECT messages.id, threadId FROM threads JOIN messages ON threadId = threads.id
      WHERE threads.accountId = ? AND title IN (?, ?)
        AND substr(messages.record ->> '$.incident', 1, ?) = ?`,
    ...[w.accountId, ...TITLES, causes.length, causes],
  );
  if (reports.length === 0) return;
  w.db.transaction(() => {
    for (const { id, threadId } of reports) {
      changeMessage(w, threadId, id, ({ wording: earlier }) => {
        const wording = { text, values: earlier?.values };
        return { text: formatMarkdown(w, wording), wording, incident: undefined };
      });
      w.db.run('DELETE FROM inbox WHERE messageId = ?', id);
      const isNeeded = w.db.first(
        `SELECT 1 FROM messages WHERE threadId = ?
          AND (record ->> '$.incident' IS NOT NULL OR record ->> '$.role' = 'user')`,
        threadId,
      );
      if (!isNeeded) applyThreadRequest(w, { threadId, isArchived: true });
    }
    publishInbox(w);
  });
}
