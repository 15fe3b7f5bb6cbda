import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { type Input, readInput } from '../http/input';
import { notFound, Refusal } from '../http/refusal';
import { apiProviders } from '../models/apiProviders';
import { listModels } from '../models/modelServer';
import {
  addServer,
  changeProvider,
  type Header,
  listInstances,
  type ProviderChange,
  refreshProvider,
  removeProvider,
} from '../models/providers';
import { changeConfig, readConfig } from '../workspace/config';

const KEY = { max: 20_000 };

function readUrl(input: Input, field = 'url'): string {
  const text = input.text(field, { max: 2000 }).trim();
  if (!/^https?:\/\/[^\s/]/i.test(text) || !URL.canParse(text)) {
    throw input.bad(field, 'must begin with http:// or https://');
  }
  return text;
}

function readHeaders(input: Input): ProviderChange['headers'] {
  const rows = input.records('headers', 40).map((row): Header & { keepExisting?: boolean } => {
    const name = row.text('name', { max: 128 });
    if (!/^[\w!#$%&'*+.^`|~-]+$/.test(name)) throw row.bad('name', 'is no name of a header');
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
    await w.localServers.look(c.req.query('fresh') === '1');
    return c.json({ instances: listInstances(w), claudeSignIn: 'in-app' });
  })
  .post('/instances/openai-compat', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const instanceId = await addServer(w, {
      name: input.text('displayName', { max: 80 }).trim(),
      url: readUrl(input),
      key: input.optionalText('key', KEY),
    });
    return c.json({ instanceId, instances: listInstances(w) }, 201);
  })
  .patch('/instances/:id', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const headers = input.optionalRecord('customHeaders');
    changeProvider(w, c.req.param('id'), {
      ...(input.has('url') && { url: readUrl(input) }),
      ...(input.has('apiKey') && { key: input.text('apiKey', KEY) }),
      ...(input.has('models') && { models: input.texts('models') }),
      ...(input.has('customHeaders') && { headers: headers ? readHeaders(headers) : null }),
    });
    return c.json({ instances: listInstances(w) });
  })
  .post('/instances/:id/:action{check|refresh-models}', async (c) => {
    await refreshProvider(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true, instances: listInstances(c.var.workspace) });
  })
  .post('/instances/:id/auth/sign-out', (c) => {
    removeProvider(c.var.workspace, c.req.param('id'));
    return c.json({ ok: true });
  })
  .post('/keys/test', async (c) => {
    const input = await readInput(c);
    const group = input.text('provider');
    const maker = apiProviders.find((one) => one.group === group);
    if (!maker && group !== 'openaiCompat') throw notFound('provider');
    try {
      const models = await listModels({
        url: maker?.url ?? readUrl(input),
        key: input.text('key', KEY),
      });
      return c.json({ ok: true, models: models.length });
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return c.json({ ok: false, reason: error.message });
    }
  })
  .get('/config', (c) => c.json(readConfig(c.var.workspace)))
  .on(['PATCH', 'PUT'], '/config', async (c) => {
    changeConfig(c.var.workspace, (await readInput(c)).fields);
    return c.json(readConfig(c.var.workspace));
  });
