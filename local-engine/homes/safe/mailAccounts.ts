/*
 * Keeps the mailboxes of an account: a row per address holds their state and servers as JSON,
 * while the password goes to the secrets under kind 'mail', named by that same address. The
 * address is thus the one link between the two, so both must be stored with identical spelling.
 */
import { notFound } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import type { MailServers } from '../../reach/mail/findMailServers';
import { keepSecret, listSecrets, openSecret } from './secrets';

export interface MailAccount {
  address: string;
  state: 'connected' | 'failed';
  /** Why the last sign-in failed. */
  error?: string;
  /** Null for a mailbox that is only played. */
  servers: MailServers | null;
}

interface MailRow {
  address: string;
  record: string;
}

/**
 * The address column is spread last and wins over the record; `servers` comes first, so a record
 * without it reads as null.
 */
export const listMailAccounts = (w: Workspace): MailAccount[] =>
  w.db
    .all<MailRow>(
      'SELECT address, record FROM mailAccounts WHERE accountId = ? ORDER BY address',
      w.accountId,
    )
    .map(({ address, record }) => ({ servers: null, ...JSON.parse(record), address }));

export function findMailAccount(w: Workspace, address: string): MailAccount {
  const account = listMailAccounts(w).find((one) => one.address === address);
  if (!account) throw notFound('mailbox');
  return account;
}

/**
 * Replaces the whole record and merges nothing: an `error` left out here is gone afterwards, which
 * is how a mailbox that connects again loses its old one.
 */
export function storeMailAccount(w: Workspace, { address, ...facts }: MailAccount): void {
  w.db.run(
    `INSERT INTO mailAccounts (accountId, address, record) VALUES (?, ?, ?)
      ON CONFLICT (accountId, address) DO UPDATE SET record = excluded.record`,
    w.accountId,
    address,
    JSON.stringify(facts),
  );
}

export const keepMailPassword = (w: Workspace, address: string, value: string): string =>
  keepSecret(w, { kind: 'mail', name: address, value, facts: { bots: 'all' } });

/**
 * Undefined when no password was kept for this address.
 */
export function openMailPassword(w: Workspace, address: string): string | undefined {
  const secret = listSecrets(w, 'mail').find(({ name }) => name === address);
  return secret && openSecret(w, 'mail', secret.id);
}

/** As the client reads it: the servers in use, as people write them. */
export function describeMailAccount({ address, state, error, servers }: MailAccount) {
  const name = (kind: 'imap' | 'smtp') =>
    servers ? `${servers[kind].host}:${servers[kind].port}` : 'practice';
  return { address, state, error, incoming: name('imap'), outgoing: name('smtp') };
}
