import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import { pageOrigin } from '../base/http/requestGuard';
import { translate } from '../base/texts/language';
import { startTriggeredRun } from '../bot/routineRuns/triggeredRuns';
import type { ApiEnv, Workspace } from '../context';
import { requireBot } from '../workspaces/bots/bots';
import { readEventTypes, readTaskName, readTaskPrompt } from '../workspaces/routines/eventStart';
import {
  changeWebhook,
  createWebhook,
  listWebhooks,
  requireWebhook,
  type Webhook,
} from '../workspaces/routines/webhooks';
import { readSentFields } from '../workspaces/settings/settingsInput';

/** Some screens send an empty id if the workspace has no bot. */
export function readBotId(w: Workspace, input: Input): string {
  const id = input.optionalText('botId', { mayBeBlank: true });
  if (id) return requireBot(w, id).id;
  throw new ApiError(400, 'no_bot', translate(w, 'Create a bot first: this needs one to wake up.'));
}

function describeCredential(w: Workspace, origin: string, id: string, secret: string) {
  const url = `${origin}/hooks/${id}`;
  const isHere = /^(127\.|localhost$)/.test(new URL(url).hostname);
  const note = [
    'Send the secret in the header “Authorization: Bearer …”, or give it to a service that signs its requests with it, as GitHub does.',
    isHere && 'This address only works on this computer.',
  ];
  return { url, secret, note: note.flatMap((text) => (text ? translate(w, text) : [])).join(' ') };
}

export const webhooks = new Hono<ApiEnv>()
  .get('/webhooks', (c) => c.json({ webhooks: listWebhooks(c.var.workspace) }))
  .post('/webhooks', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { webhook, secret } = createWebhook(w, {
      botId: readBotId(w, input),
      name: readTaskName(input),
      prompt: readTaskPrompt(input),
      enabled: input.optionalFlag('enabled') ?? false,
      eventTypes: readEventTypes(input),
    });
    const credential = describeCredential(w, pageOrigin(c), webhook.id, secret);
    return c.json({ webhook, credential }, 201);
  })
  .patch('/webhooks/:id', async (c) => {
    const w = c.var.workspace;
    const { id } = requireWebhook(w, c.req.param('id'));
    const input = await readInput(c);
    const change = readSentFields<Webhook>(input, {
      botId: () => readBotId(w, input),
      name: () => readTaskName(input),
      prompt: () => readTaskPrompt(input),
      enabled: (field) => input.flag(field),
      eventTypes: () => readEventTypes(input),
    });
    return c.json({ webhook: changeWebhook(w, id, change) });
  })
  .post('/webhooks/:id/test', async (c) => {
    const w = c.var.workspace;
    const webhook = requireWebhook(w, c.req.param('id'));
    const [type = 'test'] = webhook.eventTypes;
    const text = JSON.stringify({ type, test: true }, null, 2);
    return c.json({ run: await startTriggeredRun(w, webhook, { name: type, text, isJson: true }) });
  });
