// @vitest-environment jsdom
import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import {
  createCronRoutine,
  createWebhook,
  isValidTimeZone,
  listAppTriggers,
  parseEventTypes,
  patchWebhook,
  updateCronRoutine,
} from './automations';

const api = new EngineClient();

describe('automations', () => {
  // Untidy on purpose: the name has 130 letters between spaces, and the cron fields are separated
  // by double spaces and a tab.
  const input = {
    name: ` ${'n'.repeat(130)} `,
    prompt: ' Do it ',
    botId: 'b',
    enabled: true,
    expression: ' 0  9 * *\t1 ',
    timeZone: 'Europe/Berlin',
  };

  it('trims the fields of a routine, and never changes its bot on an update', async () => {
    const sent = stubFetch({ body: { routine: { id: 'r' } } });
    await createCronRoutine(api, input);
    expect(await updateCronRoutine(api, 'r', input)).toEqual({ ok: true, value: { id: 'r' } });
    const fields = {
      name: 'n'.repeat(120),
      prompt: 'Do it',
      enabled: true,
      schedule: { type: 'cron', expression: '0 9 * * 1', timeZone: 'Europe/Berlin' },
    };
    // The first body comes from the creation and the second from the update, which differs only in
    // the missing `botId`.
    expect(sent.map(({ body }) => body)).toEqual([{ ...fields, botId: 'b' }, fields]);
  });

  it('accepts only time zones that the platform supports', () => {
    // The last entry has 67 characters and fails the length check. `Mars/Base` passes that check,
    // but Intl rejects it.
    const zones = ['Europe/Berlin', 'UTC', '', 'Mars/Base', `UTC${' '.repeat(64)}`];
    expect(zones.filter(isValidTimeZone)).toEqual(['Europe/Berlin', 'UTC']);
  });

  it('parses typed event types and drops invalid ones', () => {
    // The slash is not permitted, `\w` matches no Cyrillic letters, and the second `push` is a
    // duplicate.
    expect(parseEventTypes('push, issue.* push\nbad/type  ключ,a:b')).toEqual([
      'push',
      'issue.*',
      'a:b',
    ]);
    // `join()` without an argument separates the 30 types with commas, and only the first 20
    // remain.
    expect(parseEventTypes(Array.from({ length: 30 }, (_, n) => `e${n}`).join())).toHaveLength(20);
  });

  it('returns the credential of a new webhook, and reads an update in either format', async () => {
    const sent = stubFetch({ body: { webhook: {}, credential: { secret: ' s ' } } });
    const { botId, enabled, prompt } = input;
    const created = await createWebhook(api, { name: 'W', prompt, botId, enabled, eventTypes: [] });
    // The webhook in the response has no ID, so it is read as null. The credential is still
    // returned, with the spaces in its secret untouched.
    expect(created).toEqual({ ok: true, value: { webhook: null, credential: { secret: ' s ' } } });
    // The empty list of event types does not appear in the request.
    expect(sent[0]?.body).toEqual({ name: 'W', prompt: 'Do it', botId, enabled });
    for (const body of [{ id: 'w' }, { webhook: { id: 'w' } }]) {
      stubFetch({ body });
      // `enabled` is true although the patch sent false, because the result is read from the
      // response, where a missing field counts as enabled.
      expect(await patchWebhook(api, 'w', { enabled: false })).toMatchObject({
        value: { id: 'w', name: 'Webhook', enabled: true },
      });
    }
  });

  it('names a trigger after its event', async () => {
    // The second entry has no ID and is dropped. The first has no name, so its event takes that
    // place.
    stubFetch({ body: { triggers: [{ id: 't', app: 'composio_gmail', event: 'new' }, {}] } });
    expect(await listAppTriggers(api)).toMatchObject({
      value: [{ name: 'new', app: 'composio_gmail' }],
    });
  });
});
