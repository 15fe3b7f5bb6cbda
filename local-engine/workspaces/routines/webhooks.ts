import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { jsonFieldSql } from '../../base/database/jsonFieldSql';
import { notFound } from '../../base/http/apiError';
import { hashOf, newId } from '../../base/ids';
import { type Engine, type Workspace, workspaceOf } from '../../context';
import { isBlocked } from '../../people/accountInvites';

/** An address that other programs call to start a bot. */
export interface Webhook {
  id: string;
  botId: string;
  name: string;
  prompt: string;
  enabled: boolean;
  /** Empty: all events. */
  eventTypes: string[];
}

interface WebhookRow {
  id: string;
  accountId: string;
  botId: string;
  secretHash: string;
  record: string;
}

const parseWebhook = ({ id, botId, record }: WebhookRow): Webhook => ({
  ...JSON.parse(record),
  id,
  botId,
});

/**
 * A removed webhook keeps its address and its secret for 30 days, so that the removal can be
 * undone.
 */
const isNotRemoved = "record ->> '$.removedAt' IS NULL";

export const listWebhooks = (w: Workspace): Webhook[] =>
  w.db
    .all<WebhookRow>(
      `SELECT * FROM webhooks WHERE accountId = ? AND ${isNotRemoved} ORDER BY rowid`,
      w.accountId,
    )
    .map(parseWebhook);

export function requireWebhook(w: Workspace, id: string): Webhook {
  const webhook = listWebhooks(w).find((one) => one.id === id);
  if (!webhook) throw notFound('webhook');
  return webhook;
}

/**
 * HMAC hashes a key that is longer than 64 bytes before it uses it. The secret has 68 characters,
 * so its stored hash is enough to check signatures.
 */
const createSecret = (): string => randomBytes(51).toString('base64url');

export function createWebhook(w: Workspace, { botId, ...fields }: Omit<Webhook, 'id'>) {
  const [id, secret] = [newId(), createSecret()];
  w.db.run(
    'INSERT INTO webhooks (id, accountId, botId, secretHash, record) VALUES (?, ?, ?, ?, ?)',
    id,
    w.accountId,
    botId,
    hashOf(secret),
    JSON.stringify(fields),
  );
  return { webhook: requireWebhook(w, id), secret };
}

export function changeWebhook(w: Workspace, id: string, change: Partial<Webhook>): Webhook {
  const { id: _, botId, ...fields } = { ...requireWebhook(w, id), ...change };
  w.db.run(
    'UPDATE webhooks SET botId = ?, record = ? WHERE id = ? AND accountId = ?',
    botId,
    JSON.stringify(fields),
    id,
    w.accountId,
  );
  return requireWebhook(w, id);
}

const REMOVED_LIFETIME = 30 * 24 * 3600_000;

export function removeWebhook(w: Workspace, id: string): void {
  const now = w.clock.now();
  w.db.run(
    `DELETE FROM webhooks WHERE ${jsonFieldSql('record', '$.removedAt')} < ?`,
    now - REMOVED_LIFETIME,
  );
  w.db.run(
    "UPDATE webhooks SET record = json_set(record, '$.removedAt', ?) WHERE id = ? AND accountId = ?",
    ...[now, requireWebhook(w, id).id, w.accountId],
  );
}

export function restoreWebhook(w: Workspace, id: string): void {
  const sql = `UPDATE webhooks SET record = json_remove(record, '$.removedAt')
    WHERE id = ? AND accountId = ?`;
  if (w.db.run(sql, id, w.accountId) === 0) throw notFound('webhook');
}

/** The caller sends the secret itself, or a signature of the body that was made with it. */
export interface WebhookCredentials {
  secret?: string | undefined;
  signature?: string | undefined;
  body: Buffer;
}

function timingSafeEqualText(given: string | undefined, expected: string): boolean {
  const [one, other] = [Buffer.from(given ?? ''), Buffer.from(expected)];
  return one.length === other.length && timingSafeEqual(one, other);
}

function isAuthentic(secretHash: string, { secret, signature, body }: WebhookCredentials): boolean {
  if (secret && timingSafeEqualText(hashOf(secret), secretHash)) return true;
  const expected = createHmac('sha256', Buffer.from(secretHash, 'hex')).update(body).digest('hex');
  return timingSafeEqualText(signature, expected);
}

/**
 * Returns the webhook and its workspace, or undefined if the credentials are wrong or the account
 * was closed.
 */
export function authenticateWebhook(engine: Engine, id: string, proof: WebhookCredentials) {
  const row = engine.db.first<WebhookRow>(
    `SELECT * FROM webhooks WHERE id = ? AND ${isNotRemoved}`,
    id,
  );
  if (!row || !isAuthentic(row.secretHash, proof) || isBlocked(engine, row.accountId))
    return undefined;
  return { w: workspaceOf(engine, row.accountId), webhook: parseWebhook(row) };
}

const DELIVERY_LIFETIME = 30 * 24 * 3600_000;

export const isDelivered = (w: Workspace, webhookId: string, id: string): boolean =>
  w.db.first('SELECT 1 FROM webhookDeliveries WHERE webhookId = ? AND id = ?', webhookId, id) !==
  undefined;

/**
 * Returns false if the delivery was received before. Many services send an event again when the
 * response takes too long.
 */
export function saveDelivery(w: Workspace, webhookId: string, id: string): boolean {
  const now = w.clock.now();
  w.db.run('DELETE FROM webhookDeliveries WHERE at < ?', now - DELIVERY_LIFETIME);
  const sql =
    'INSERT OR IGNORE INTO webhookDeliveries (accountId, webhookId, id, at) VALUES (?, ?, ?, ?)';
  return w.db.run(sql, w.accountId, webhookId, id, now) > 0;
}
