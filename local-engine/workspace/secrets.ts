/*
 * Stores sealed values with readable facts beside them. Only keepSecret seals a value and writes
 * it; the queries that read select the other columns, so nothing here returns a value. Changing
 * the facts means reading the entry, merging the change and writing the record whole.
 */
import type { Workspace } from '../context';
import { notFound } from '../http/refusal';
import { newId } from '../ids';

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

export type SecretKind = 'secret' | 'login' | 'config';

interface SecretRow {
  id: string;
  name: string;
  record: string;
  createdAt: number;
  updatedAt: number;
}

const columns = 'id, name, record, createdAt, updatedAt';
/**
 * The record is spread last, so a key in it would win over a column of the same name.
 */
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

/** Locks a value away. A value of the same kind and name is replaced. */
export function keepSecret(w: Workspace, { kind, name, value, facts }: NewSecret): string {
  // Reusing the known id makes the insert below run into its conflict and update the row.
  // References to the id stay good, and createdAt keeps its first value.
  const known = w.db.first<{ id: string }>(
    'SELECT id FROM secrets WHERE accountId = ? AND kind = ? AND name = ?',
    w.accountId,
    kind,
    name,
  );
  const [id, now] = [known?.id ?? newId(), w.clock.now()];
  w.db.run(
    `INSERT INTO secrets (id, accountId, kind, name, sealed, record, createdAt, updatedAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE
      SET sealed = excluded.sealed, record = excluded.record, updatedAt = excluded.updatedAt`,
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
  // An id of another kind or account counts as not found. changeFacts relies on this, as its
  // UPDATE goes by id alone.
  const secret = listSecrets(w, kind).find((one) => one.id === id);
  if (!secret) throw notFound(kind);
  return secret;
}

export function changeFacts(
  w: Workspace,
  kind: SecretKind,
  id: string,
  change: Partial<SecretFacts>,
) {
  // The merged object also carries id, name and both times, so the facts are picked out one by one
  // to keep those out of the record. A fact given as undefined is dropped when the record is
  // written.
  const { bots, site, exactHost, lastUsedAt } = { ...findSecret(w, kind, id), ...change };
  const facts: SecretFacts = { bots, site, exactHost, lastUsedAt };
  w.db.run(
    'UPDATE secrets SET record = ?, updatedAt = ? WHERE id = ?',
    JSON.stringify(facts),
    w.clock.now(),
    id,
  );
}

/** Lets one more bot use what is stored. */
export function shareSecret(w: Workspace, kind: SecretKind, id: string, botId: string): void {
  const { bots } = findSecret(w, kind, id);
  // A secret open to all needs no entry; the Set keeps a bot from being listed twice.
  if (bots !== 'all') changeFacts(w, kind, id, { bots: [...new Set([...bots, botId])] });
}
