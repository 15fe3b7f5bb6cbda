/*
 * Lists the mailboxes of a workspace, adds one, changes its outgoing server and tests it. The
 * routes check the form of the input and refuse what does not fit. The mailbox functions then give
 * back an error text or undefined, which `respondWithResult` turns into the reply.
 */
import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { ApiEnv } from '../context';
import type { MailServer } from '../integrations/mail/findMailServers';
import { addMailbox, changeSmtpServer, testMailbox } from '../integrations/mail/mailboxes';
import { describeMailAccount, listMailAccounts } from '../workspaces/vault/mailAccounts';

const securities = ['tls', 'starttls'] as const;

/**
 * Without a host the result is undefined, even if a port or security was sent. With only
 * `smtpHost` set to `mail.example.test`, it is that host with port 465. Choosing `starttls` adds
 * `startsPlain` but does not change the usual port.
 */
function readServer(input: Input, kind: 'imap' | 'smtp', usualPort: number) {
  const host = input.optionalText(`${kind}Host`, { max: 253 })?.trim();
  const port = input.optionalNumber(`${kind}Port`, 1, 65_535) ?? usualPort;
  const startsPlain = input.optionalOneOf(`${kind}Security`, securities) === 'starttls';
  // Letters, digits, underscores, dots and hyphens pass. `mail.example.test:993` is refused
  // because of the colon: the port has its own field.
  if (host && !/^[\w.-]+$/.test(host)) {
    throw input.bad(`${kind}Host`, 'must be the name of a server');
  }
  return host
    ? ({ host, port, ...(startsPlain && { startsPlain }) } satisfies MailServer)
    : undefined;
}

/** If the mail server refuses the mailbox, the request still succeeds and contains the error. */
const respondWithResult = (c: Context, error: string | undefined) =>
  c.json(error === undefined ? { ok: true } : { ok: false, error });

export const email = new Hono<ApiEnv>()
  .get('/email', (c) => {
    const w = c.var.workspace;
    const accounts = listMailAccounts(w).map((account) => ({
      ...describeMailAccount(account),
      error: account.error && translate(w, account.error),
    }));
    // One listed account is enough for 'connected', even if it carries an error.
    return c.json({ state: accounts.length > 0 ? 'connected' : 'signed-out', accounts });
  })
  .post('/email/accounts', async (c) => {
    const input = await readInput(c);
    const address = input.text('address', { max: 254 }).trim();
    if (!/^\S+@\S+\.\S+$/.test(address)) throw input.bad('address', 'must be an email address');
    const password = input.text('password', { max: 1000, mayBeBlank: true });
    const imap = readServer(input, 'imap', 993);
    const smtp = readServer(input, 'smtp', 465);
    return respondWithResult(
      c,
      await addMailbox(c.var.workspace, { address, password, imap, smtp }),
    );
  })
  .post('/email/accounts/:address/outgoing', async (c) => {
    const input = await readInput(c);
    const smtp = readServer(input, 'smtp', 465);
    // When a mailbox is added, the servers may be left out. Here the server is the very thing to
    // change, so it is required.
    if (!smtp) throw input.bad('smtpHost', 'must be the name of a server');
    const password = input.optionalText('password', { max: 1000 });
    return respondWithResult(
      c,
      await changeSmtpServer(c.var.workspace, c.req.param('address'), smtp, password),
    );
  })
  .post('/email/accounts/:address/test', async (c) =>
    respondWithResult(c, await testMailbox(c.var.workspace, c.req.param('address'))),
  );
