import { createMask, type Mask } from '../../base/createMask';
import { notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import type { Workspace, WorkspaceData } from '../../context';

/** What the engine knows about a stored secret without decrypting it. */
export interface SecretMetadata {
  /** The bots that may use the secret. */
  bots: 'all' | string[];
  site?: string;
  exactHost?: boolean;
  lastUsedAt?: number;
}

export interface StoredSecret extends SecretMetadata {
  id: string;
  name: string;
  createdAt: number;
  updatedAt: number;
}

export type SecretKind =
  'secret' | 'login' | 'config' | 'provider' | 'mcp' | 'mail' | 'github' | 'desktop';

interface SecretRow {
  id: string;
  name: string;
  record: string;
  createdAt: number;
  updatedAt: number;
}

const columns = 'id, name, record, createdAt, updatedAt';
const parseSecret = ({ record, ...row }: SecretRow): StoredSecret => ({
  ...JSON.parse(record),
  ...row,
});

export interface NewSecret {
  kind: SecretKind;
  name: string;
  value: string;
  facts: SecretMetadata;
}

/**
 * Stores a value. It replaces a value of the same kind and name, and bots that could use the old
 * one keep their access.
 */
export function saveSecret(w: Workspace, secret: NewSecret): string {
  const known = findSecret(w, secret.kind, secret.name);
  if (!known) return addSecret(w, secret);
  const { bots } = secret.facts;
  changeSecret(w, secret.kind, known.id, {
    value: secret.value,
    facts: {
      bots: bots === 'all' || known.bots === 'all' ? 'all' : [...new Set([...known.bots, ...bots])],
    },
  });
  return known.id;
}

export function addSecret(w: Workspace, { kind, name, value, facts }: NewSecret): string {
  const [id, now] = [newId(), w.clock.now()];
  w.db.run(
    `INSERT INTO secrets (id, accountId, kind, name, sealed, record, createdAt, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    id,
    w.accountId,
    kind,
    name,
    w.vault.encrypt(value),
    JSON.stringify(facts),
    now,
    now,
  );
  return id;
}

export const listSecrets = (w: WorkspaceData, kind: SecretKind): StoredSecret[] =>
  w.db
    .all<SecretRow>(
      `SELECT ${columns} FROM secrets WHERE accountId = ? AND kind = ? ORDER BY name`,
      w.accountId,
      kind,
    )
    .map(parseSecret);

/** Like `listSecrets()`, with the decrypted values. */
export const listSecretValues = (
  w: WorkspaceData,
  kind: SecretKind,
): (StoredSecret & { value: string })[] =>
  w.db
    .all<SecretRow & { sealed: string }>(
      `SELECT ${columns}, sealed FROM secrets
        WHERE accountId = ? AND kind = ? ORDER BY name`,
      w.accountId,
      kind,
    )
    .map(({ sealed, ...row }) => ({ ...parseSecret(row), value: w.vault.decrypt(sealed) }));

export function findSecret(
  w: WorkspaceData,
  kind: SecretKind,
  name: string,
): StoredSecret | undefined {
  const row = w.db.first<SecretRow>(
    `SELECT ${columns} FROM secrets WHERE accountId = ? AND kind = ? AND name = ? ORDER BY rowid`,
    w.accountId,
    kind,
    name,
  );
  return row && parseSecret(row);
}

export function requireSecret(w: WorkspaceData, kind: SecretKind, id: string): StoredSecret {
  const row = w.db.first<SecretRow>(
    `SELECT ${columns} FROM secrets WHERE id = ? AND accountId = ? AND kind = ?`,
    id,
    w.accountId,
    kind,
  );
  if (!row) throw notFound(kind);
  return parseSecret(row);
}

export interface SecretChange {
  name?: string;
  value?: string;
  facts?: Partial<SecretMetadata>;
}

export function changeSecret(w: Workspace, kind: SecretKind, id: string, change: SecretChange) {
  const stored = requireSecret(w, kind, id);
  const { bots, site, exactHost, lastUsedAt } = { ...stored, ...change.facts };
  const facts: SecretMetadata = { bots, site, exactHost, lastUsedAt };
  w.db.run(
    `UPDATE secrets SET name = ?, sealed = COALESCE(?, sealed), record = ?, updatedAt = ?
      WHERE id = ? AND accountId = ?`,
    change.name ?? stored.name,
    change.value === undefined ? null : w.vault.encrypt(change.value),
    JSON.stringify(facts),
    // Only a new name or value counts as an update, not a change of access or of the last use.
    change.name || change.value !== undefined ? w.clock.now() : stored.updatedAt,
    id,
    w.accountId,
  );
}

export const canUseSecret = ({ bots }: SecretMetadata, botId: string): boolean =>
  bots === 'all' || bots.includes(botId);

export function allowSecretForBot(w: Workspace, kind: SecretKind, id: string, botId: string): void {
  const { bots } = requireSecret(w, kind, id);
  if (bots !== 'all')
    changeSecret(w, kind, id, { facts: { bots: [...new Set([...bots, botId])] } });
}

export function deleteSecret(w: Workspace, kind: SecretKind, id: string): void {
  const { id: known } = requireSecret(w, kind, id);
  w.db.run('DELETE FROM secrets WHERE id = ? AND accountId = ?', known, w.accountId);
}

export function decryptSecret(w: WorkspaceData, kind: SecretKind, id: string): string {
  const row = w.db.first<{ sealed: string }>(
    'SELECT sealed FROM secrets WHERE id = ? AND accountId = ?',
    requireSecret(w, kind, id).id,
    w.accountId,
  );
  return w.vault.decrypt(row?.sealed ?? '');
}

/** Shorter values are not hidden, because they may be ordinary words. */
const MIN_HIDDEN_LENGTH = 6;

/** Long enough for one prompt, whose parts need the same mask. It holds decrypted values. */
const MASK_LIFETIME_MS = 1000;
/** The latest masks, by the encrypted values that they hide. */
const masks = new Map<string, Mask>();

/**
 * Returns a function that hides passwords and other values of the vault in what is stored elsewhere,
 * shown, or given to a model. It decrypts the vault only once.
 */
export function createVaultMask(w: Workspace, minLength = MIN_HIDDEN_LENGTH): Mask {
  const rows = w.db.all<{ kind: SecretKind; sealed: string }>(
    `SELECT kind, sealed FROM secrets WHERE accountId = ?
      AND (kind NOT IN ('mcp', 'provider') OR name LIKE '%.key')`,
    w.accountId,
  );
  const key = [minLength, ...rows.map(({ sealed }) => sealed)].join(' ');
  const known = masks.get(key);
  if (known) return known;
  const values = rows.flatMap(({ kind, sealed }) => {
    const value = w.vault.decrypt(sealed);
    if (kind !== 'login' && kind !== 'desktop') return [value];
    const { password, totp } = JSON.parse(value);
    return [password ?? '', totp ?? ''];
  });
  const mask = createMask(values.filter((value) => value.trim().length >= minLength));
  masks.set(key, mask);
  setTimeout(() => masks.delete(key), MASK_LIFETIME_MS).unref();
  return mask;
}

export const hideVaultValues = <Value>(w: Workspace, value: Value): Value =>
  createVaultMask(w)(value);
