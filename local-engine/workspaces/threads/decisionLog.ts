/*
 * Keeps a log of decisions per account, each stored as JSON beside the ids of its account and bot,
 * and reads the latest ones back.
 */
import type { Workspace } from '../../context';
import { requireBot } from '../bots/bots';

interface Decision {
  decision: 'card-shown' | 'user-approved' | 'user-denied' | 'auto-approved' | 'user-undone';
  requestId: string;
  tool: string;
  source: 'card' | 'user' | 'allowlist' | 'mode' | 'rule';
  botId: string;
  threadId: string;
}

/** Logs who has allowed or denied an action of a bot. */
export function logDecision(w: Workspace, decision: Decision): void {
  // The name is copied into the entry, so a later renaming of the bot does not alter what was
  // logged.
  const botName = requireBot(w, decision.botId).settings.name;
  const record = { ...decision, via: 'chat', botName, at: w.clock.now() };
  w.db.run(
    'INSERT INTO decisions (accountId, botId, record) VALUES (?, ?, ?)',
    w.accountId,
    decision.botId,
    JSON.stringify(record),
  );
}

/**
 * The newest entry comes first.
 */
export const listDecisions = (w: Workspace, limit: number): unknown[] =>
  w.db
    .all<{ record: string }>(
      'SELECT record FROM decisions WHERE accountId = ? ORDER BY seq DESC LIMIT ?',
      w.accountId,
      limit,
    )
    .map(({ record }) => JSON.parse(record));
