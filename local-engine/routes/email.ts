import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { type Input, readInput } from '../http/input';
import { signInToMail } from '../vendors/mailServer';
import { findMailAccount, listMailAccounts, storeMailAccount } from '../workspace/mailAccounts';

const securities = ['tls', 'starttls'] as const;

function readServer(input: Input, kind: 'imap' | 'smtp'): string {
  const host = input.optionalText(`${kind}Host`, { max: 253 })?.trim();
  const port = input.optionalNumber(`${kind}Port`, 1, 65_535);
  if (host && !/^[\w.-]+$/.test(host))
    throw input.bad(`${kind}Host`, 'must be the name of a server');
  return host ? `${host}${port ? `:${port}` : ''} (practice)` : 'practice';
}

export const email = new Hono<ApiEnv>()
  .get('/email', (c) => {
    const accounts = listMailAccounts(c.var.workspace);
    return c.json({ state: accounts.length > 0 ? 'connected' : 'signed-out', accounts });
  })
  .post('/email/accounts', async (c) => {
    const input = await readInput(c);
    const address = input.text('address', { max: 254 }).trim();
    if (!/^\S+@\S+\.\S+$/.test(address)) throw input.bad('address', 'must be a mail address');
    const incoming = readServer(input, 'imap');
    const outgoing = readServer(input, 'smtp');
    input.optionalOneOf('smtpSecurity', securities);
    // A refused mailbox is an answer, not a failure of the call.
    const { error } = signInToMail(input.text('password', { max: 1000 }));
    if (error) return c.json({ ok: false, error });
    storeMailAccount(c.var.workspace, { address, state: 'connected', incoming, outgoing });
    return c.json({ ok: true });
  })
  .post('/email/accounts/:address/outgoing', async (c) => {
    const w = c.var.workspace;
    const account = findMailAccount(w, c.req.param('address'));
    storeMailAccount(w, { ...account, outgoing: readServer(await readInput(c), 'smtp') });
    return c.json({ ok: true });
  })
  .post('/email/accounts/:address/test', (c) => {
    findMailAccount(c.var.workspace, c.req.param('address'));
    return c.json({ ok: true });
  });
