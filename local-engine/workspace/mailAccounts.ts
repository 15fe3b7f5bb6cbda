/*
 * Keeps one row for each address of an account, with all other facts packed into a JSON record.
 * Storing splits the address off and listing joins it on again; finding one goes through the list
 * and throws when the address is not there.
 */
import type { Workspace } from '../context';
import { notFound } from '../http/refusal';

export interface MailAccount {
  address: string;
  state: string;
  /** The servers in use, as people read them. */
  incoming: string;
  outgoing: string;
}

interface MailRow {
  address: string;
  record: string;
}

export const listMailAccounts = (w: Workspace): MailAccount[] =>
  w.db
    .all<MailRow>(
      'SELECT address, record FROM mailAccounts WHERE accountId = ? ORDER BY address',
      w.accountId,
    )
    .map(({ address, record }) => ({ address, ...JSON.parse(record) }));

export function findMailAccount(w: Workspace, address: string): MailAccount {
  const account = listMailAccounts(w).find((one) => one.address === address);
  if (!account) throw notFound('mailbox');
  return account;
}

/**
 * The record is replaced whole, so pass all facts, not just the changed ones.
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
