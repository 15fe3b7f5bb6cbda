import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { readField } from '../../base/database/readField';
import { notFound } from '../../base/http/refusal';
import { hashOf, newId } from '../../base/ids';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { isShut } from '../../people/invitations';

/** An address under which another program wakes a bot. */
export interface Webhook {
  id: string;
  botId: string;
  name: string;
  prompt: string;
  enabled: boolean;
  /** Empty: every event counts. */
  eventTypes: string[];
}

interface WebhookRow {
  id: string;
  accountId: string;
  botId: string;
  secretHash: string;
  record: string;
}

const readWebhook = ({ id, botId, record }: WebhookRow): Webhook => ({
  id,
  botId,
  ...JSON.parse(record),
});

/** A removed one keeps its address and its secret for a while, should it come back. */
const isThere = "record ->> '$.removedAt' IS NULL";

export const listWebhooks = (w: Workspace): Webhook[] =>
  w.db
    .all<WebhookRow>(
      `SELECT * FROM webhooks WHERE accountId = ? AND ${isThere} ORDER BY rowid`,
      w.accountId,
    )
    .map(readWebhook);

export function findWebhook(w: Workspace, id: string): Webhook {
  const webhook = listWebhooks(w).find((one) => one.id === id);
  if (!webhook) throw notFound('webhook');
  return webhook;
}

/** A signature is made with a hash of the secret when the secret is longer than 64 bytes. So this
 * one checks signatures too, although only its hash is kept. */
const newSecret = (): string => randomBytes(51).toString('base64url');

export function createWebhook(w: Workspace, { botId, ...facts }: Omit<Webhook, 'id'>) {
  const [id, secret] = [newId(), newSecret()];
  w.db.run(
    'INSERT INTO webhooks (id, accountId, botId, secretHash, record) VALUES (?, ?, ?, ?, ?)',
    id,
    w.accountId,
    botId,
    hashOf(secret),
    JSON.stringify(facts),
  );
  return { webhook: findWebhook(w, id), secret };
}

export function changeWebhook(w: Workspace, id: string, change: Partial<Webhook>): Webhook {
  const { id: _, botId, ...facts } = { ...findWebhook(w, id), ...change };
  w.db.run(
    'UPDATE webhooks SET botId = ?, record = ? WHERE id = ?',
    botId,
    JSON.stringify(facts),
    id,
  );
  return findWebhook(w, id);
}

const KEPT = 30 * 24 * 3600_000;

export function removeWebhook(w: Workspace, id: string): void {
  const now = w.clock.now();
  w.db.run(`DELETE FROM webhooks WHERE ${readField('record', '$.removedAt')} < ?`, now - KEPT);
  w.db.run(
    "UPDATE webhooks SET record = json_set(record, '$.removedAt', ?) WHERE id = ?",
    ...[now, findWebhook(w, id).id],
  );
}

export function restoreWebhook(w: Workspace, id: string): void {
  const sql = `UPDATE webhooks SET record = json_remove(record, '$.removedAt')
    WHERE id = ? AND accountId = ?`;
  if (w.db.run(sql, id, w.accountId) === 0) throw notFound('webhook');
}

/** How a caller shows that he knows the secret: the secret itself, or the body signed with it. */
export interface Proof {
  secret?: string | undefined;
  signature?: string | undefined;
  body: Buffer;
}

function isSame(given: string | undefined, expected: string): boolean {
  const [one, other] = [Buffer.from(given ?? ''), Buffer.from(expected)];
  return one.length === other.length && timingSafeEqual(one, other);
}

function isProven(secretHash: string, { secret, signature, body }: Proof): boolean {
  if (secret && isSame(hashOf(secret), secretHash)) return true;
  const signed = createHmac('sha256', Buffer.from(secretHash, 'hex')).update(body).digest('hex');
  return isSame(signature, signed);
}

/** The webhook that a caller from outside may wake, with the workspace that it belongs to. */
export function openWebhook(engine: Engine, id: string, proof: Proof) {
  const row = engine.db.first<WebhookRow>(`SELECT * FROM webhooks WHERE id = ? AND ${isThere}`, id);
  if (!row || !isProven(row.secretHash, proof) || isShut(engine, row.accountId)) return undefined;
  return { w: workspaceOf(engine, row.accountId), webhook: readWebhook(row) };
}

const REMEMBERED = 30 * 24 * 3600_000;

export const isDelivered = (w: Workspace, webhookId: string, id: string): boolean =>
  w.db.first('SELECT 1 FROM webhookDeliveries WHERE webhookId = ? AND id = ?', webhookId, id) !==
  undefined;

/** Whether this delivery comes for the first time. Many services send again what took too long. */
export function noteDelivery(w: Workspace, webhookId: string, id: string): boolean {
  const now = w.clock.now();
  w.db.run('DELETE FROM webhookDeliveries WHERE at < ?', now - REMEMBERED);
  const sql =
    'INSERT OR IGNORE INTO webhookDeliveries (accountId, webhookId, id, at) VALUES (?, ?, ?, ?)';
  return w.db.run(sql, w.accountId, webhookId, id, now) > 0;
}
