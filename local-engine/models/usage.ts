/*
 * Adds one row to the `usage` table for each call, stamped with the engine's clock, and leaves
 * adding up to whoever reads the table.
 */
import type { LanguageModelUsage } from 'ai';
import type { Workspace } from '../context';
import type { ModelSelection } from '../wire';

interface Spender {
  w: Workspace;
  botId: string;
  threadId: string;
}

/** Writes down what a request has used. */
export function noteUsage(
  { w, botId, threadId }: Spender,
  { instanceId, model }: ModelSelection,
  { inputTokens = 0, outputTokens = 0, inputTokenDetails }: LanguageModelUsage,
): void {
  // Counts that the model leaves undefined are stored as 0: a report of only 1200 input tokens
  // becomes 1200, 0 and 0.
  w.db.run(
    `INSERT INTO usage (accountId, botId, threadId, at, instanceId, model, input, output, cachedInput)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    w.accountId,
    botId,
    threadId,
    w.clock.now(),
    instanceId,
    model,
    inputTokens,
    outputTokens,
    inputTokenDetails?.cacheReadTokens ?? 0,
  );
}
