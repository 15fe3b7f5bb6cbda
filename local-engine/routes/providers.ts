/*
 * Serves the settings of model providers and the general configuration. Handlers that take a
 * provider or configuration change first read the input through readAllowedInput, which checks the
 * addresses in it, then hand the values to the integration functions. After a change they answer
 * with the state read anew, so the client need not ask again. Slow checks of keys come before the
 * configuration is written.
 */
import { type Context, Hono } from 'hono';
import { ApiError, notFound } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { ApiEnv } from '../context';
import { apiProviders } from '../integrations/models/apiProviders';
import { connectWorkersAi } from '../integrations/models/helperModel';
import { listModels } from '../integrations/models/modelServer';
import {
  addServer,
  changeProvider,
  checkProviderKey,
  checkProviderKeys,
  type HeaderChange,
  type ProviderChange,
  removeProvider,
} from '../integrations/models/providerChanges';
import { listInstances } from '../integrations/models/providers';
import {
  checkProvider,
  refreshAll,
  refreshProvider,
} from '../integrations/models/refreshProviders';
import { replacePracticeModel } from '../integrations/models/replacePracticeModel';
import { fetchFor, requireUrlAccess } from '../integrations/networkAccess';
import { changeConfig, readConfig } from '../integrations/settings/config';
import { hasFullRights, requireComputerOwner } from '../people/access';

const KEY_TEXT = { max: 20_000 };

function readUrl(input: Input, field = 'url'): string {
  const text = input.text(field, { max: 2000 }).trim();
  // Both checks are needed. The URL parser also takes 'https:' without slashes, which the pattern
  // refuses, while the pattern says nothing about the rest of the address, such as an impossible
  // port.
  if (!/^https?:\/\/[^\s/]/i.test(text) || !URL.canParse(text)) {
    throw input.bad(field, 'must begin with http:// or https://');
  }
  return text;
}

/** Throws if the settings contain an address that this account may not reach. */
async function readAllowedInput(c: Context<ApiEnv>): Promise<Input> {
  const input = await readInput(c);
  // The check covers all fields sent, not just those a handler reads later. It must finish before
  // a handler uses or stores an address.
  await requireUrlAccess(c.var.workspace, input.fields);
  return input;
}

/** The HTTP connection sets these headers itself. */
const reservedHeaders =
  /^(connection|content-length|content-type|expect|host|keep-alive|te|trailer|transfer-encoding|upgrade)$/i;

/**
 * Turns the rows of the form into header changes. One bad row throws and so rejects the whole
 * list.
 */
function readHeaders(input: Input): ProviderChange['headers'] {
  const rows = input.records('headers', 40).map((row): HeaderChange => {
    const name = row.text('name', { max: 128 });
    if (!/^[\w!#$%&'*+.^`|~-]+$/.test(name)) throw row.bad('name', 'is not a valid header name');
    // The pattern is anchored and ignores case, so 'Host' is refused and 'X-Host' is accepted.
    if (reservedHeaders.test(name)) throw row.bad('name', 'is set by the connection itself');
    // A blank value counts as a value here. A missing one leaves the property out, so that the
    // code behind can tell the two apart.
    const value = row.optionalText('value', { ...KEY_TEXT, mayBeBlank: true });
    // A line break ends a header in HTTP/1.1, so the rest of the value would be read as another
    // header.
    if (/[\r\n]/.test(value ?? '')) throw row.bad('value', 'must be one line');
    return {
      name,
      ...(value !== undefined && { value }),
      secret: row.optionalFlag('secret') ?? false,
      keepExisting: row.optionalFlag('keepExisting') ?? false,
    };
  });
  return { enabled: input.flag('enabled'), rows };
}

/** The path of a server's address may contain a key, which only devices with full rights see. */
function withoutUrlPath(instance: ReturnType<typeof listInstances>[number]) {
  // Entries without an address pass unchanged. For the others the origin keeps scheme, host and
  // port and drops path and query.
  const url = 'url' in instance && instance.url;
  return url ? { ...instance, url: new URL(url).origin } : instance;
}

export const providers = new Hono<ApiEnv>()
  .get('/instances', async (c) => {
    const w = c.var.workspace;
    if (c.req.query('fresh') === '1') await refreshAll(w);
    else await w.localServers.refresh();
    // Has to run before listInstances, so that the list already shows its effect.
    replacePracticeModel(w);
    const instances = listInstances(w);
    const shown = hasFullRights(c.var.caller) ? instances : instances.map(withoutUrlPath);
    return c.json({ instances: shown, claudeSignIn: w.simulatedAgents.signIn });
  })
  .post('/instances/openai-compat', async (c) => {
    const w = c.var.workspace;
    const input = await readAllowedInput(c);
    const instanceId = await addServer(w, {
      name: input.text('displayName', { max: 80 }).trim(),
      url: readUrl(input),
      key: input.optionalText('key', KEY_TEXT),
    });
    return c.json({ instanceId, instances: listInstances(w) }, 201);
  })
  .patch('/instances/:id', async (c) => {
    const w = c.var.workspace;
    const input = await readAllowedInput(c);
    const headers = input.optionalRecord('customHeaders');
    // Only properties that were sent appear in the change, so a missing field differs from an
    // empty one. If customHeaders is present but holds no record, headers becomes null, which is
    // again different from leaving it out.
    await changeProvider(w, c.req.param('id'), {
      ...(input.has('displayName') && { name: input.text('displayName', { max: 80 }).trim() }),
      ...(input.has('url') && { url: readUrl(input) }),
      ...(input.has('apiKey') && { key: input.text('apiKey', KEY_TEXT) }),
      ...(input.has('models') && { models: input.texts('models') }),
      ...(input.has('customHeaders') && { headers: headers ? readHeaders(headers) : null }),
    });
    return c.json({ instances: listInstances(w) });
  })
  .post('/instances/:id/:action{check|refresh-models}', async (c) => {
    // The route pattern admits just two words, so anything but 'check' is 'refresh-models'.
    const ask = c.req.param('action') === 'check' ? checkProvider : refreshProvider;
    await ask(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true, instances: listInstances(c.var.workspace) });
  })
  .post('/instances/:id/auth/sign-out', (c) => {
    removeProvider(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  })
  .post('/keys/test', async (c) => {
    const w = c.var.workspace;
    const input = await readAllowedInput(c);
    const group = input.text('provider');
    const key = input.text('key', KEY_TEXT).trim();
    const maker = apiProviders.find((one) => one.configGroup === group);
    // 'openaiCompat' has no entry of its own to find, because its server is given by the address
    // in the request. This stands before the try block, so an unknown provider stays an HTTP
    // error.
    if (!maker && group !== 'openaiCompat') throw notFound('provider');
    try {
      if (maker) await checkProviderKey(w, maker, key);
      else await listModels({ url: readUrl(input), key, fetch: fetchFor(w) });
      return c.json({ ok: true });
    } catch (error) {
      // A key that fails the test is a normal answer, with ok false and a translated reason. Bad
      // requests and errors other than ApiError are thrown on.
      if (!(error instanceof ApiError) || error.code === 'bad_request') throw error;
      return c.json({ ok: false, reason: translate(w, error.message) });
    }
  })
  .get('/config', (c) => c.json(readConfig(c.var.workspace)))
  .on(['PATCH', 'PUT'], '/config', async (c) => {
    const w = c.var.workspace;
    const sent = await readAllowedInput(c);
    // This setting lets the bots' browser into the network around this computer.
    if (sent.optionalRecord('browserEngine')?.has('egress')) requireComputerOwner(w);
    const fields = await connectWorkersAi(w, sent.fields);
    // The result is a function that stores what the check found. It runs only in the transaction
    // below, together with the change itself. If the check throws, the configuration stays as it
    // was.
    const storeAnswers = await checkProviderKeys(w, fields);
    w.db.transaction(() => {
      changeConfig(w, fields);
      storeAnswers();
    });
    return c.json(readConfig(w));
  });
