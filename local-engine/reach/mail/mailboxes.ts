import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import {
  findMailAccount,
  keepMailPassword,
  type MailAccount,
  openMailPassword,
  storeMailAccount,
} from '../../homes/safe/mailAccounts';
import { signInToPracticeMail } from '../played/mailServer';
import { findMailServers, type MailServer, type MailServers } from './findMailServers';
import { locateServer } from './locateServer';
import { isThisComputer } from './openImap';
import { MailFailure, signInToMail } from './signInToMail';

export interface NewMailbox {
  address: string;
  password: string;
  /** Absent: the engine finds them. */
  imap?: MailServer;
  smtp?: MailServer;
}

async function chooseServers(w: Workspace, mailbox: NewMailbox): Promise<MailServers | null> {
  const { address, imap, smtp } = mailbox;
  if (imap && smtp) return { imap, smtp };
  // A test reaches only the servers that it has set up itself.
  if (w.settings.isTest) return null;
  return { ...(await findMailServers(address)), ...(imap && { imap }), ...(smtp && { smtp }) };
}

async function tryToSignIn(w: Workspace, { address, servers }: MailAccount, password: string) {
  const found = servers && {
    imap: await locateServer(w, servers.imap),
    smtp: await locateServer(w, servers.smtp),
  };
  try {
    if (found) await signInToMail({ ...found, address, password });
    else signInToPracticeMail(password);
    return undefined;
  } catch (error) {
    if (error instanceof MailFailure) return phrase(w, error.message, error.values);
    throw error;
  }
}

/** Signs in first and only then keeps the password. Gives the reason when that fails. */
export async function addMailbox(w: Workspace, mailbox: NewMailbox): Promise<string | undefined> {
  const { address, password } = mailbox;
  const servers = await chooseServers(w, mailbox);
  const account: MailAccount = { address, state: 'connected', servers };
  const error = await tryToSignIn(w, account, password);
  if (error) return error;
  w.db.transaction(() => {
    keepMailPassword(w, address, password);
    storeMailAccount(w, account);
  });
  return undefined;
}

const REENTER = 'Connect this mailbox again with its app password.';

/** Gives a mailbox another server for what it sends, once that accepts its password. A host that does not
 * know the kept one must not learn it. */
export async function repairOutgoing(
  w: Workspace,
  address: string,
  smtp: MailServer,
  newPassword?: string,
): Promise<string | undefined> {
  const account = findMailAccount(w, address);
  const knownHosts = Object.values(account.servers ?? {}).map(({ host }) => host);
  const isKnown = knownHosts.includes(smtp.host) || isThisComputer(smtp.host);
  const password = newPassword ?? (isKnown ? openMailPassword(w, address) : undefined);
  if (password === undefined) return phrase(w, REENTER);
  const servers = account.servers && { ...account.servers, smtp };
  const repaired: MailAccount = { address, state: 'connected', servers };
  const error = await tryToSignIn(w, repaired, password);
  if (error) return error;
  w.db.transaction(() => {
    if (newPassword !== undefined) keepMailPassword(w, address, newPassword);
    storeMailAccount(w, repaired);
  });
  return undefined;
}

/** Signs in again with what is kept, and notes how it went. */
export async function testMailbox(w: Workspace, address: string): Promise<string | undefined> {
  const account = findMailAccount(w, address);
  const password = openMailPassword(w, address);
  const error =
    password === undefined ? phrase(w, REENTER) : await tryToSignIn(w, account, password);
  storeMailAccount(w, { ...account, error, state: error ? 'failed' : 'connected' });
  return error;
}
