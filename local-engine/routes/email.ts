import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { phrase } from '../base/words/language';
import type { ApiEnv } from '../context';
import { describeMailAccount, listMailAccounts } from '../homes/safe/mailAccounts';
import type { MailServer } from '../reach/mail/findMailServers';
import { addMailbox, repairOutgoing, testMailbox } from '../reach/mail/mailboxes';

const securities = ['tls', 'starttls'] as const;

function readServer(input: Input, kind: 'imap' | 'smtp', usualPort: number) {
  const host = input.optionalText(`${kind}Host`, { max: 253 })?.trim();
  const port = input.optionalNumber(`${kind}Port`, 1, 65_535) ?? usualPort;
  const startsPlain = input.optionalOneOf(`${kind}Security`, securities) === 'starttls';
  if (host && !/^[\w.-]+$/.test(host)) {
    throw input.bad(`${kind}Host`, 'must be the name of a server');
  }
  return host
    ? ({ host, port, ...(startsPlain && { startsPlain }) } satisfies MailServer)
    : undefined;
}

/** A refused mailbox is an answer, not a failure of the call. */
const answer = (c: Context, error: string | undefined) =>
  c.json(error === undefined ? { ok: true } : { ok: false, error });

export const email = new Hono<ApiEnv>()
  .get('/email', (c) => {
    const w = c.var.workspace;
    const accounts = listMailAccounts(w).map((account) => ({
      ...describeMailAccount(account),
      error: account.error && phrase(w, account.error),
    }));
    return c.json({ state: accounts.length > 0 ? 'connected' : 'signed-out', accounts });
  })
  .post('/email/accounts', async (c) => {
    const input = await readInput(c);
    const address = input.text('address', { max: 254 }).trim();
    if (!/^\S+@\S+\.\S+$/.test(address)) throw input.bad('address', 'must be a mail address');
    const password = input.text('password', { max: 1000, mayBeBlank: true });
    const imap = readServer(input, 'imap', 993);
    const smtp = readServer(input, 'smtp', 465);
    return answer(c, await addMailbox(c.var.workspace, { address, password, imap, smtp }));
  })
  .post('/email/accounts/:address/outgoing', async (c) => {
    const input = await readInput(c);
    const smtp = readServer(input, 'smtp', 465);
    if (!smtp) throw input.bad('smtpHost', 'must be the name of a server');
    const password = input.optionalText('password', { max: 1000 });
    return answer(c, await repairOutgoing(c.var.workspace, c.req.param('address'), smtp, password));
  })
  .post('/email/accounts/:address/test', async (c) =>
    answer(c, await testMailbox(c.var.workspace, c.req.param('address'))),
  );
