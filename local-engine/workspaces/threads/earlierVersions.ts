import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';

/** What the bot has done in other versions of a conversation before a message of the user. */
export interface OtherVersions {
  /** Whether earlier versions of the message itself are among them. */
  isEdited: boolean;
  /** The steps and cards, oldest first. */
  messages: MessageRecord[];
}

/** Whether the steps `elsewhere` belong to the call of this message, whose result they are. */
const isQuestion = ({ role, kind, call }: MessageRecord): boolean =>
  role === 'bot' && kind !== 'activity' && call !== undefined;

/**
 * Returns the steps and cards of the other versions of a branch. The key is the id of the first
 * message of the user that was written after them, so the result for a message never grows.
 */
export function readOtherVersions(
  { db }: Workspace,
  threadId: string,
  branch: MessageRecord[],
): Map<string, OtherVersions> {
  const shown = new Map<string | null, MessageRecord>(branch.map((one) => [one.id, one]));
  const first = branch.find(({ parentId }) => !shown.has(parentId));
  const versions = new Map<string, OtherVersions>();
  if (!first) return versions;
  const rows = db.all<{ id: string; parentId: string | null }>(
    `SELECT id, parentId FROM messages WHERE threadId = ?1
      AND seq > COALESCE((SELECT seq FROM messages WHERE id = ?2), 0) ORDER BY seq`,
    threadId,
    first.parentId,
  );
  const hasCopied = branch.some(({ elsewhere }) => elsewhere);
  if (!hasCopied && rows.every(({ id }) => shown.has(id))) return versions;
  // In a room, a bot does not get all messages of its own branch.
  const hidden = new Set<string | null>();
  for (const { id, parentId } of rows.toReversed()) {
    if ((shown.has(id) || hidden.has(id)) && !shown.has(parentId)) hidden.add(parentId);
  }
  const questionOf = new Map<string, OtherVersions>();
  /** The message at which another version begins to differ. */
  const origins = new Map<string | null, string | null>();
  let since: string[] = [];
  let copied: MessageRecord[] = [];
  for (const { id, parentId } of rows) {
    const message = shown.get(id);
    if (!message) {
      if (hidden.has(id)) continue;
      origins.set(id, origins.has(parentId) ? (origins.get(parentId) ?? null) : parentId);
      since.push(id);
      continue;
    }
    const { role, elsewhere = [] } = message;
    if (!isQuestion(message)) copied.push(...elsewhere);
    if (role !== 'user') continue;
    const isEdited = since.some((one) => origins.get(one) === parentId);
    const version = { isEdited, messages: copied };
    versions.set(id, version);
    for (const one of since) questionOf.set(one, version);
    [since, copied] = [[], []];
  }
  if (questionOf.size === 0) return versions;
  // These steps are already in the branch, as the result of a question.
  const known = new Set(branch.flatMap(({ elsewhere = [] }) => elsewhere.map(({ id }) => id)));
  const records = db.all<{ record: string }>(
    `SELECT record FROM messages WHERE threadId = ? AND id IN (SELECT value FROM json_each(?))
      AND COALESCE(record -> '$.call', record -> '$.card', record -> '$.elsewhere') IS NOT NULL
      ORDER BY seq`,
    threadId,
    JSON.stringify([...questionOf.keys()]),
  );
  for (const { record } of records) {
    const message: MessageRecord = JSON.parse(record);
    if (known.has(message.id)) continue;
    questionOf.get(message.id)?.messages.push(...(message.elsewhere ?? []), message);
  }
  return versions;
}
