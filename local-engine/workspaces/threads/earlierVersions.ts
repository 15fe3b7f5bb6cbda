import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';

/**
 * Returns the steps and cards of earlier versions of the given messages, which must be in the order
 * of their branch. An earlier version ends where the next one begins, so the result for a message
 * never grows. The key is the id of the message.
 */
export function readEarlierVersions(
  { db }: Workspace,
  threadId: string,
  messages: MessageRecord[],
): Map<string, MessageRecord[]> {
  const versions = new Map<string, MessageRecord[]>();
  const questions = new Map(
    messages.filter(({ role }) => role === 'user').map(({ id, parentId }) => [parentId, id]),
  );
  const rows = db.all<{ id: string; parentId: string | null }>(
    `SELECT id, parentId FROM messages WHERE threadId = ?1
      AND seq > COALESCE((SELECT seq FROM messages WHERE id = ?2), 0) ORDER BY seq`,
    threadId,
    messages[0]?.parentId ?? null,
  );
  const shown = new Set(messages.map(({ id }) => id));
  const begun = new Set<string>();
  const questionOf = new Map<string | null, string>();
  for (const { id, parentId } of rows) {
    const question = questionOf.get(parentId) ?? questions.get(parentId);
    if (shown.has(id)) begun.add(id);
    else if (question && !begun.has(question)) questionOf.set(id, question);
  }
  if (questionOf.size === 0) return versions;
  const records = db.all<{ record: string }>(
    `SELECT record FROM messages WHERE threadId = ? AND id IN (SELECT value FROM json_each(?))
      AND COALESCE(record -> '$.call', record -> '$.card') IS NOT NULL ORDER BY seq`,
    threadId,
    JSON.stringify([...questionOf.keys()]),
  );
  for (const { record } of records) {
    const message: MessageRecord = JSON.parse(record);
    const question = questionOf.get(message.id) ?? '';
    versions.set(question, [...(versions.get(question) ?? []), message]);
  }
  return versions;
}
