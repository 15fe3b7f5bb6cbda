import { collapseText } from '../../../src/engine/migration/text';
import type { Input } from '../../base/http/input';
import type { AppTrigger } from './appTriggers';
import type { Webhook } from './webhooks';

/**
 * What a bot does when a webhook is called or a connected app reports something. Both are read
 * by these functions, whether a person sends them or a backup contains them.
 */
export const readTaskName = (input: Input): string =>
  collapseText(input.text('name', { max: 120 }));
export const readTaskPrompt = (input: Input): string =>
  input.text('prompt', { max: 20_000 }).trim();

export function readEventTypes(input: Input): Webhook['eventTypes'] {
  if (!input.has('eventTypes')) return [];
  const types = input.texts('eventTypes', 20);
  if (types.every((type) => /^[\w.:*-]{1,80}$/.test(type))) return types;
  return input.correct('eventTypes', 'must contain names such as "order.created"', []);
}

export const readTrigger = (
  input: Input,
): Pick<AppTrigger, 'app' | 'event' | 'name' | 'prompt'> => ({
  app: input.text('app'),
  event: input.text('event'),
  name: readTaskName(input),
  prompt: readTaskPrompt(input),
});

export function checkTrigger(trigger: Input): void {
  readTrigger(trigger);
  trigger.optionalText('problem');
}

export function checkWebhook(webhook: Input): void {
  readTaskName(webhook);
  readTaskPrompt(webhook);
  webhook.fields.eventTypes = readEventTypes(webhook);
  webhook.optionalFlag('enabled');
  webhook.optionalTime('removedAt');
}
