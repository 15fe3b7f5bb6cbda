import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { notFound, Refusal } from '../base/http/refusal';
import { phrase } from '../base/words/language';
import type { ApiEnv } from '../context';
import { needComputer } from '../people/access';
import { apiProviders } from '../reach/models/apiProviders';
import { connectWorkersAi } from '../reach/models/helper';
import { leavePractice } from '../reach/models/leavePractice';
import { listModels } from '../reach/models/modelServer';
import {
  addServer,
  changeProvider,
  checkMakerKeys,
  type HeaderChange,
  type ProviderChange,
  removeProvider,
  tryMakerKey,
} from '../reach/models/providerChanges';
import { listInstances } from '../reach/models/providers';
import { checkProvider, refreshAll, refreshProvider } from '../reach/models/refresh';
import { fetchFor, needReachableIn } from '../reach/neighbours';
import { changeConfig, readConfig } from '../reach/settings/config';

const KEY = { max: 20_000 };

function readUrl(input: Input, field = 'url'): string {
  const text = input.text(field, { max: 2000 }).trim();
  if (!/^https?:\/\/[^\s/]/i.test(text) || !URL.canParse(text)) {
    throw input.bad(field, 'must begin with http:// or https://');
  }
  return text;
}

/** The settings that were sent, if all their addresses may be asked by this account. */
async function readReachable(c: Context<ApiEnv>): Promise<Input> {
  const input = await readInput(c);
  await needReachableIn(c.var.workspace, input.fields);
  return input;
}

/** The connection itself sets these. */
const ownHeaders =
  /^(connection|content-length|content-type|expect|host|keep-alive|te|trailer|transfer-encoding|upgrade)$/i;

function readHeaders(input: Input): ProviderChange['headers'] {
  const rows = input.records('headers', 40).map((row): HeaderChange => {
    const name = row.text('name', { max: 128 });
    if (!/^[\w!#$%&'*+.^`|~-]+$/.test(name)) throw row.bad('name', 'is no name of a header');
    if (ownHeaders.test(name)) throw row.bad('name', 'is set by the connection itself');
    const value = row.optionalText('value', { ...KEY, mayBeBlank: true });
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

export const providers = new Hono<ApiEnv>()
  .get('/instances', async (c) => {
    const w = c.var.workspace;
    if (c.req.query('fresh') === '1') await refreshAll(w);
    else await w.localServers.look();
    leavePractice(w);
    return c.json({ instances: listInstances(w), claudeSignIn: w.agents.signIn });
  })
  .post('/instances/openai-compat', async (c) => {
    const w = c.var.workspace;
    const input = await readReachable(c);
    const instanceId = await addServer(w, {
      name: input.text('displayName', { max: 80 }).trim(),
      url: readUrl(input),
      key: input.optionalText('key', KEY),
    });
    return c.json({ instanceId, instances: listInstances(w) }, 201);
  })
  .patch('/instances/:id', async (c) => {
    const w = c.var.workspace;
    const input = await readReachable(c);
    const headers = input.optionalRecord('customHeaders');
    await changeProvider(w, c.req.param('id'), {
      ...(input.has('displayName') && { name: input.text('displayName', { max: 80 }).trim() }),
      ...(input.has('url') && { url: readUrl(input) }),
      ...(input.has('apiKey') && { key: input.text('apiKey', KEY) }),
      ...(input.has('models') && { models: input.texts('models') }),
      ...(input.has('customHeaders') && { headers: headers ? readHeaders(headers) : null }),
    });
    return c.json({ instances: listInstances(w) });
  })
  .post('/instances/:id/:action{check|refresh-models}', async (c) => {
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
    const input = await readReachable(c);
    const group = input.text('provider');
    const key = input.text('key', KEY).trim();
    const maker = apiProviders.find((one) => one.group === group);
    if (!maker && group !== 'openaiCompat') throw notFound('provider');
    try {
      if (maker) await tryMakerKey(w, maker, key);
      else await listModels({ url: readUrl(input), key, fetch: fetchFor(w) });
      return c.json({ ok: true });
    } catch (error) {
      if (!(error instanceof Refusal) || error.code === 'bad_request') throw error;
      return c.json({ ok: false, reason: phrase(w, error.message) });
    }
  })
  .get('/config', (c) => c.json(readConfig(c.var.workspace)))
  .on(['PATCH', 'PUT'], '/config', async (c) => {
    const w = c.var.workspace;
    const sent = await readReachable(c);
    // The bots' browser goes from here into the network around.
    if (sent.optionalRecord('browserEngine')?.has('egress')) needComputer(w);
    const fields = await connectWorkersAi(w, sent.fields);
    const storeAnswers = await checkMakerKeys(w, fields);
    w.db.transaction(() => {
      changeConfig(w, fields);
      storeAnswers();
    });
    return c.json(readConfig(w));
  });
