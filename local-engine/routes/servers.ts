/*
 * Manages the SSH servers of a workspace, from the form that describes one to its archiving. New
 * and edited servers pass the same form check, which throws before anything is stored. Rows leave
 * through `describeSshServer`, so the client gets that description and not the stored row. A
 * connection test can take two requests: the first may report the host key, and the second sends
 * its fingerprint back to accept it.
 */
import { Hono } from 'hono';
import {
  isFingerprint,
  signInMethods,
  validateServerForm,
} from '../../src/engine/computers/validateServerForm';
import { type Input, readInput } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { ApiEnv } from '../context';
import { testServer } from '../integrations/computers/checkServer';
import {
  addSshServer,
  describeSshServer,
  editSshServer,
  findSshServer,
  listWithArchived,
  restoreSshServer,
  updateSshServer,
} from '../integrations/computers/sshServers';

function readServer(input: Input) {
  const optional = (field: string) => input.optionalText(field, { mayBeBlank: true }) ?? '';
  const { faults, payload } = validateServerForm({
    label: input.text('label'),
    host: input.text('host'),
    port: String(input.number('port')),
    username: input.text('username'),
    authType: input.oneOf('authType', signInMethods),
    keyPath: optional('keyPath'),
    sshAlias: optional('sshAlias'),
  });
  if (payload) return payload;
  // Only the first fault is reported, although the form may have several. The default entry keeps
  // the destructuring from failing if there is neither a payload nor a fault.
  const [[field, fault] = ['label', 'required']] = Object.entries(faults);
  throw input.bad(field, `is not accepted (${fault})`);
}

/** The user's own servers, which the engine reaches by SSH. */
export const servers = new Hono<ApiEnv>()
  .get('/tolva-vps/servers', (c) =>
    c.json({ servers: listWithArchived(c.var.workspace).map(describeSshServer) }),
  )
  .post('/tolva-vps/servers', async (c) => {
    const server = addSshServer(c.var.workspace, readServer(await readInput(c)));
    return c.json({ server: describeSshServer(server) }, 201);
  })
  .post('/tolva-vps/servers/:id', async (c) => {
    const payload = readServer(await readInput(c));
    const server = editSshServer(c.var.workspace, c.req.param('id'), payload);
    return c.json({ server: describeSshServer(server) });
  })
  .post('/tolva-vps/servers/:id/test', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const isTrusted = input.optionalFlag('trustHostKey') === true;
    // The fingerprint is read only together with the flag. The client names the exact key it
    // accepts, so a key that changes between the two requests is not accepted along with it.
    const fingerprint = isTrusted ? input.text('hostKeyFingerprint') : undefined;
    if (isTrusted && !isFingerprint(fingerprint)) {
      throw input.bad('hostKeyFingerprint', 'must be a fingerprint');
    }
    const outcome = await testServer(w, c.req.param('id'), fingerprint);
    const server = describeSshServer(outcome.server);
    if (!outcome.untrusted) return c.json({ server });
    const { fingerprint: hostKeyFingerprint, type: keyType } = outcome.untrusted;
    // A fingerprint already on record tells a changed key from a first contact. The client can
    // tell them apart by `code`, because both cases answer with 409.
    const isChanged = server.hostKeyFingerprint !== undefined;
    const error = isChanged
      ? 'The server shows a different host key than before.'
      : 'The host key of this server is not known yet.';
    const code = isChanged ? 'host_key_changed' : 'host_key_unknown';
    return c.json({ error: translate(w, error), code, hostKeyFingerprint, keyType, server }, 409);
  })
  .post('/tolva-vps/servers/:id/archive', (c) => {
    const w = c.var.workspace;
    const { id } = findSshServer(w, c.req.param('id'));
    // Archiving only stamps the row with the time. The row stays in the list, and the restore
    // route can bring it back.
    updateSshServer(w, id, { archivedAt: w.clock.now() });
    return c.json({ ok: true });
  })
  .post('/tolva-vps/servers/:id/restore', (c) => {
    const server = restoreSshServer(c.var.workspace, c.req.param('id'));
    return c.json({ server: describeSshServer(server) });
  });
