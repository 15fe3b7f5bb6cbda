/*
 * Lists, creates, changes and deletes the secrets and logins of a workspace. A login keeps its
 * username, password and totp as one JSON text in the encrypted value, so changing one of them
 * means decrypting, merging and storing the whole. MCP servers can depend on a secret, so a new
 * value or a deletion also reconnects the servers that use it.
 */
import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import type { ApiEnv, Workspace } from '../context';
import { clearKeyFailure, listServersWithItem } from '../integrations/connectors/mcpServers';
import { tryServer } from '../integrations/connectors/serverRequests';
import { listBots } from '../workspaces/bots/bots';
import { type LoginSecret, readLogin, SECRET_VALUE } from '../workspaces/vault/login';
import {
  addSecret,
  changeSecret,
  decryptSecret,
  deleteSecret,
  listSecrets,
  type SecretMetadata,
} from '../workspaces/vault/secrets';

/**
 * Drops ids of unknown bots without an error, so [bot, "a deleted bot"] becomes [bot]. The result
 * may be empty: a change may take an entry away from every bot, while readRequiredBots refuses
 * that for a new one.
 */
function readBots(w: Workspace, input: Input): SecretMetadata['bots'] {
  if (input.fields.bots === 'all') return 'all';
  const known = new Set(listBots(w).map(({ id }) => id));
  return input.texts('bots').filter((id) => known.has(id));
}

/** A new secret must name at least one bot that may use it. */
function readRequiredBots(w: Workspace, input: Input): SecretMetadata['bots'] {
  const bots = readBots(w, input);
  if (bots.length === 0) throw input.bad('bots', 'must name a bot of this workspace, or be "all"');
  return bots;
}

/**
 * Names are compared exactly, and only with secrets, not logins. `ownId` leaves out the entry
 * being changed, so it can be saved again under its present name.
 */
function readName(w: Workspace, name: string, ownId?: string): string {
  const isTaken = listSecrets(w, 'secret').some((one) => one.name === name && one.id !== ownId);
  if (isTaken) {
    throw new ApiError(409, 'name_taken', `The Vault already holds “${name}”. Replace its value.`);
  }
  return name;
}

/**
 * Reconnects the MCP servers that use a changed secret. Open connections still use its old value,
 * and servers that refused that value are marked as locked.
 */
function reconnectServers(w: Workspace, names: string[]): void {
  for (const name of names) {
    // The old connection and the mark must be gone before the new attempt, which then starts with
    // the current value.
    w.connections.close(w.accountId, name);
    clearKeyFailure(w, name);
    // Not awaited, so the response does not wait for slow servers.
    void tryServer(w, name);
  }
}

export const vault = new Hono<ApiEnv>()
  .get('/vault', (c) => {
    const w = c.var.workspace;
    return c.json({
      // Some screens read the name from `label`.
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
      value: input.text('value', SECRET_VALUE),
      facts: { bots: readRequiredBots(w, input) },
    });
    return c.json({ id }, 201);
  })
  .patch('/vault/secrets/:id', async (c) => {
    const w = c.var.workspace;
    const { id } = c.req.param();
    const input = await readInput(c);
    const name = input.optionalText('name')?.trim();
    const value = input.optionalText('value', SECRET_VALUE);
    // `input.has` tells a missing field from an empty list: the first leaves the bots as they are,
    // the second removes them all.
    changeSecret(w, 'secret', id, {
      name: name && readName(w, name, id),
      value,
      ...(input.has('bots') && { facts: { bots: readBots(w, input) } }),
    });
    // A new name or other bots do not affect open connections, so only a new value causes a
    // reconnect.
    if (value !== undefined) reconnectServers(w, listServersWithItem(w, id));
    return c.json({ ok: true });
  })
  .delete('/vault/secrets/:id', (c) => {
    const w = c.var.workspace;
    const id = c.req.param('id');
    // Listed before the deletion, then used both for the reconnect and as the answer.
    const keysOff = listServersWithItem(w, id);
    deleteSecret(w, 'secret', id);
    reconnectServers(w, keysOff);
    return c.json({ keysOff });
  })
  .post('/logins', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const site = input.text('site').trim();
    // The site is both the name and a fact of the login. readName is not called here, because it
    // looks at secrets only. Without `exactHost` in the input, the login gets true.
    const id = addSecret(w, {
      kind: 'login',
      name: site,
      value: JSON.stringify(readLogin(input)),
      facts: {
        site,
        bots: readRequiredBots(w, input),
        exactHost: input.optionalFlag('exactHost') ?? true,
      },
    });
    return c.json({ id }, 201);
  })
  .patch('/logins/:id', async (c) => {
    const w = c.var.workspace;
    const { id } = c.req.param();
    const input = await readInput(c);
    // Serves as the base for readLogin: if only a password is sent, username and totp are taken
    // from here.
    const stored: LoginSecret = JSON.parse(decryptSecret(w, 'login', id));
    const site = input.optionalText('site')?.trim();
    const exactHost = input.optionalFlag('exactHost');
    // The value is written again even if only the site or the bots change. `exactHost` is compared
    // with undefined because a plain truth test would lose a submitted false.
    changeSecret(w, 'login', id, {
      name: site,
      value: JSON.stringify(readLogin(input, stored)),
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
