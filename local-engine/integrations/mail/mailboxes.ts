import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import {
  type MailAccount,
  readMailPassword,
  requireMailAccount,
  saveMailAccount,
  saveMailPassword,
} from '../../workspaces/vault/mailAccounts';
import { signInToSimulatedMail } from '../simulated/mailServer';
import { findMailServers, type MailServer, type MailServers } from './findMailServers';
import { isLocalMailServer } from './openImap';
import { resolveMailServer } from './resolveMailServer';
import { MailError, signInToMail } from './signInToMail';

export interface NewMailbox {
  address: string;
  password: string;
  /** If absent, the engine finds the servers by the address. */
  imap?: MailServer;
  smtp?: MailServer;
}

async function chooseServers(w: Workspace, mailbox: NewMailbox): Promise<MailServers | null> {
  const { address, imap, smtp } = mailbox;
  if (imap && smtp) return { imap, smtp };
  // Tests only connect to their own servers.
  if (w.settings.isTest) return null;
  return { ...(await findMailServers(address)), ...(imap && { imap }), ...(smtp && { smtp }) };
}

async function trySignIn(w: Workspace, { address, servers }: MailAccount, password: string) {
  const resolved = servers && {
    imap: await resolveMailServer(w, servers.imap),
    smtp: await resolveMailServer(w, servers.smtp),
  };
  try {
    if (resolved) await signInToMail({ ...resolved, address, password });
    else signInToSimulatedMail(password);
    return undefined;
  } catch (error) {
    if (error instanceof MailError) return translate(w, error.message, error.values);
    throw error;
  }
}

/** Signs in to a mailbox and saves it. Returns the error text if the sign-in fails. */
export async function addMailbox(w: Workspace, mailbox: NewMailbox): Promise<string | undefined> {
  const { address, password } = mailbox;
  const servers = await chooseServers(w, mailbox);
  const account: MailAccount = { address, state: 'connected', servers };
  const error = await trySignIn(w, account, password);
  if (error) return error;
  w.db.transaction(() => {
    saveMailPassword(w, address, password);
    saveMailAccount(w, account);
  });
  return undefined;
}

const RECONNECT_TEXT = 'Connect this mailbox again with its app password.';

/**
 * Changes the SMTP server of a mailbox after a successful sign-in. The saved password is only
 * sent to hosts that already know it; any other host needs a new password.
 */
export async function changeSmtpServer(
  w: Workspace,
  address: string,
  smtp: MailServer,
  newPassword?: string,
): Promise<string | undefined> {
  const account = requireMailAccount(w, address);
  const knownHosts = Object.values(account.servers ?? {}).map(({ host }) => host);
  const isKnown = knownHosts.includes(smtp.host) || isLocalMailServer(smtp.host);
  const password = newPassword ?? (isKnown ? readMailPassword(w, address) : undefined);
  if (password === undefined) return translate(w, RECONNECT_TEXT);
  const servers = account.servers && { ...account.servers, smtp };
  const updated: MailAccount = { address, state: 'connected', servers };
  const error = await trySignIn(w, updated, password);
  if (error) return error;
  w.db.transaction(() => {
    if (newPassword !== undefined) saveMailPassword(w, address, newPassword);
    saveMailAccount(w, updated);
  });
  return undefined;
}

export async function testMailbox(w: Workspace, address: string): Promise<string | undefined> {
  const account = requireMailAccount(w, address);
  const password = readMailPassword(w, address);
  const error =
    password === undefined ? translate(w, RECONNECT_TEXT) : await trySignIn(w, account, password);
  saveMailAccount(w, { ...account, error, state: error ? 'failed' : 'connected' });
  return error;
}
