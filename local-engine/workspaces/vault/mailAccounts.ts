/*
 * Keeps the mailboxes of an account in the `mailAccounts` table, one row per address, with the
 * other fields as JSON in `record`. The password is no part of that record: it goes into the vault
 * as a secret of kind `mail`, and only its name, the address, links the two. Lookups read the
 * whole list and search it for the exact address.
 */
import { notFound } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import type { MailServers } from '../../integrations/mail/findMailServers';
import { decryptSecret, listSecrets, saveSecret } from './secrets';

export interface MailAccount {
  address: string;
  state: 'connected' | 'failed';
  error?: string;
  /** Null for a simulated mailbox. */
  servers: MailServers | null;
}

interface MailRow {
  address: string;
  record: string;
}

/**
 * The order of the spread matters: `servers` is null unless the record has its own, and the
 * address column wins over the record.
 */
export const listMailAccounts = (w: Workspace): MailAccount[] =>
  w.db
    .all<MailRow>(
      'SELECT address, record FROM mailAccounts WHERE accountId = ? ORDER BY address',
      w.accountId,
    )
    .map(({ address, record }) => ({ servers: null, ...JSON.parse(record), address }));

export function requireMailAccount(w: Workspace, address: string): MailAccount {
  const account = listMailAccounts(w).find((one) => one.address === address);
  if (!account) throw notFound('mailbox');
  return account;
}

export function saveMailAccount(w: Workspace, { address, ...fields }: MailAccount): void {
  w.db.run(
    `INSERT INTO mailAccounts (accountId, address, record) VALUES (?, ?, ?)
      ON CONFLICT (accountId, address) DO UPDATE SET record = excluded.record`,
    w.accountId,
    address,
    JSON.stringify(fields),
  );
}

export const saveMailPassword = (w: Workspace, address: string, value: string): string =>
  saveSecret(w, { kind: 'mail', name: address, value, facts: { bots: 'all' } });

/**
 * Returns undefined if no password is saved under exactly this address.
 */
export function readMailPassword(w: Workspace, address: string): string | undefined {
  const secret = listSecrets(w, 'mail').find(({ name }) => name === address);
  return secret && decryptSecret(w, 'mail', secret.id);
}

export function describeMailAccount({ address, state, error, servers }: MailAccount) {
  const formatServer = (kind: 'imap' | 'smtp') =>
    servers ? `${servers[kind].host}:${servers[kind].port}` : 'practice';
  return { address, state, error, incoming: formatServer('imap'), outgoing: formatServer('smtp') };
}
