import { withoutSecrets } from '../../base/hidden';
import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';

/** What may be known of a stored secret without opening it. */
export interface SecretFacts {
  /** The bots that may use it. */
  bots: 'all' | string[];
  site?: string;
  exactHost?: boolean;
  lastUsedAt?: number;
}

export interface StoredSecret extends SecretFacts {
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
const readSecret = ({ record, ...row }: SecretRow): StoredSecret => ({
  ...row,
  ...JSON.parse(record),
});

export interface NewSecret {
  kind: SecretKind;
  name: string;
  value: string;
  facts: SecretFacts;
}

/** Locks a value away. A value of the same kind and name is replaced; whoever used it still may. */
export function keepSecret(w: Workspace, secret: NewSecret): string {
  const known = listSecrets(w, secret.kind).find(({ name }) => name === secret.name);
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
    w.safe.seal(value),
    JSON.stringify(facts),
    now,
    now,
  );
  return id;
}

export const listSecrets = (w: Workspace, kind: SecretKind): StoredSecret[] =>
  w.db
    .all<SecretRow>(
      `SELECT ${columns} FROM secrets WHERE accountId = ? AND kind = ? ORDER BY name`,
      w.accountId,
      kind,
    )
    .map(readSecret);

export function findSecret(w: Workspace, kind: SecretKind, id: string): StoredSecret {
  const secret = listSecrets(w, kind).find((one) => one.id === id);
  if (!secret) throw notFound(kind);
  return secret;
}

export interface SecretChange {
  name?: string;
  value?: string;
  facts?: Partial<SecretFacts>;
}

export function changeSecret(w: Workspace, kind: SecretKind, id: string, change: SecretChange) {
  const stored = findSecret(w, kind, id);
  const { bots, site, exactHost, lastUsedAt } = { ...stored, ...change.facts };
  const facts: SecretFacts = { bots, site, exactHost, lastUsedAt };
  w.db.run(
    `UPDATE secrets SET name = ?, sealed = COALESCE(?, sealed), record = ?, updatedAt = ?
      WHERE id = ?`,
    change.name ?? stored.name,
    change.value === undefined ? null : w.safe.seal(change.value),
    JSON.stringify(facts),
    // Who may use it, and when it was used, makes a password no newer.
    change.name || change.value !== undefined ? w.clock.now() : stored.updatedAt,
    id,
  );
}

export const mayUse = ({ bots }: SecretFacts, botId: string): boolean =>
  bots === 'all' || bots.includes(botId);

/** Lets one more bot use what is stored. */
export function shareSecret(w: Workspace, kind: SecretKind, id: string, botId: string): void {
  const { bots } = findSecret(w, kind, id);
  if (bots !== 'all')
    changeSecret(w, kind, id, { facts: { bots: [...new Set([...bots, botId])] } });
}

export function deleteSecret(w: Workspace, kind: SecretKind, id: string): void {
  w.db.run('DELETE FROM secrets WHERE id = ?', findSecret(w, kind, id).id);
}

/** The value itself, for the one call that needs it. */
export function openSecret(w: Workspace, kind: SecretKind, id: string): string {
  const row = w.db.first<{ sealed: string }>(
    'SELECT sealed FROM secrets WHERE id = ?',
    findSecret(w, kind, id).id,
  );
  return w.safe.open(row?.sealed ?? '');
}

/** A shorter value may well be a plain word. */
const SHORTEST_HIDDEN = 6;

/** Takes what the vault keeps out of words that are written down elsewhere. */
export function hideVaultValues(w: Workspace, text: string): string {
  const values = w.db
    .all<{ kind: SecretKind; sealed: string }>(
      "SELECT kind, sealed FROM secrets WHERE accountId = ? AND kind IN ('secret', 'login')",
      w.accountId,
    )
    .flatMap(({ kind, sealed }) => {
      const value = w.safe.open(sealed);
      if (kind === 'secret') return [value];
      const { password, totp = '' } = JSON.parse(value);
      return [password, totp];
    });
  return withoutSecrets(
    text,
    values.filter((value) => value.length >= SHORTEST_HIDDEN),
  );
}
