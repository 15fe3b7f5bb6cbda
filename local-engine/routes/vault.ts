import { Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv, Workspace } from '../context';
import { listBots } from '../homes/bots/bots';
import {
  addSecret,
  changeSecret,
  deleteSecret,
  listSecrets,
  openSecret,
  type SecretFacts,
} from '../homes/safe/secrets';
import { tryServer } from '../reach/connectors/ask';
import { forgetLock, serversWithItem } from '../reach/connectors/servers';

const secretValue = { max: 20_000, mayBeBlank: true };

/** What a login keeps locked away. */
interface LoginValue {
  username: string;
  password: string;
  totp?: string;
}

function readBots(w: Workspace, input: Input): SecretFacts['bots'] {
  if (input.fields.bots === 'all') return 'all';
  const known = new Set(listBots(w).map(({ id }) => id));
  return input.texts('bots').filter((id) => known.has(id));
}

/** Nothing is open to a bot that was not named. */
function readFirstBots(w: Workspace, input: Input): SecretFacts['bots'] {
  const bots = readBots(w, input);
  if (bots.length === 0) throw input.bad('bots', 'must name a bot of this workspace, or be "all"');
  return bots;
}

function readName(w: Workspace, name: string, ownId?: string): string {
  const isTaken = listSecrets(w, 'secret').some((one) => one.name === name && one.id !== ownId);
  if (isTaken) {
    throw new Refusal(409, 'name_taken', `The Vault already holds “${name}”. Replace its value.`);
  }
  return name;
}

/** An open connection knows only the old value, and so does a server that refused it. */
function tryServersAnew(w: Workspace, names: string[]): void {
  for (const name of names) {
    w.connections.close(w.accountId, name);
    forgetLock(w, name);
    void tryServer(w, name);
  }
}

export const vault = new Hono<ApiEnv>()
  .get('/vault', (c) => {
    const w = c.var.workspace;
    return c.json({
      // Screens that only pick one read its name as a label.
      secrets: listSecrets(w, 'secret').map((secret) => ({ ...secret, label: secret.name })),
      logins: listSecrets(w, 'login'),
      onePassword: { connected: false },
      bitwarden: { connected: false },
      bitwardenSecrets: { connected: false },
    });
  })
  .post('/vault/secrets', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const id = addSecret(w, {
      kind: 'secret',
      name: readName(w, input.text('name').trim()),
      value: input.text('value', secretValue),
      facts: { bots: readFirstBots(w, input) },
    });
    return c.json({ id }, 201);
  })
  .patch('/vault/secrets/:id', async (c) => {
    const w = c.var.workspace;
    const { id } = c.req.param();
    const input = await readInput(c);
    const name = input.optionalText('name')?.trim();
    const value = input.optionalText('value', secretValue);
    changeSecret(w, 'secret', id, {
      name: name && readName(w, name, id),
      value,
      ...(input.has('bots') && { facts: { bots: readBots(w, input) } }),
    });
    if (value !== undefined) tryServersAnew(w, serversWithItem(w, id));
    return c.json({ ok: true });
  })
  .delete('/vault/secrets/:id', (c) => {
    const w = c.var.workspace;
    const id = c.req.param('id');
    const keysOff = serversWithItem(w, id);
    deleteSecret(w, 'secret', id);
    tryServersAnew(w, keysOff);
    return c.json({ keysOff });
  })
  .post('/logins', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const site = input.text('site').trim();
    const value: LoginValue = {
      username: input.text('username').trim(),
      password: input.text('password', secretValue),
      totp: input.optionalText('totp'),
    };
    const id = addSecret(w, {
      kind: 'login',
      name: site,
      value: JSON.stringify(value),
      facts: {
        site,
        bots: readFirstBots(w, input),
        exactHost: input.optionalFlag('exactHost') ?? true,
      },
    });
    return c.json({ id }, 201);
  })
  .patch('/logins/:id', async (c) => {
    const w = c.var.workspace;
    const { id } = c.req.param();
    const input = await readInput(c);
    const stored: LoginValue = JSON.parse(openSecret(w, 'login', id));
    const value: LoginValue = {
      username: input.optionalText('username')?.trim() ?? stored.username,
      password: input.optionalText('password', secretValue) ?? stored.password,
      totp: input.optionalText('totp') ?? stored.totp,
    };
    const site = input.optionalText('site')?.trim();
    const exactHost = input.optionalFlag('exactHost');
    changeSecret(w, 'login', id, {
      name: site,
      value: JSON.stringify(value),
      facts: {
        ...(site && { site }),
        ...(exactHost !== undefined && { exactHost }),
        ...(input.has('bots') && { bots: readBots(w, input) }),
      },
    });
    return c.json({ ok: true });
  })
  .delete('/logins/:id', (c) => {
    deleteSecret(c.var.workspace, 'login', c.req.param('id'));
    return c.json({ ok: true });
  });
