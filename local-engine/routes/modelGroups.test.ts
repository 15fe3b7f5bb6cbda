/*
 * Tests saved model groups and the check that a chosen model is available, each with its own
 * `TestEngine`. The first test saves groups, restarts the engine and compares the full list. The
 * second sends an unavailable and then an available model to three routes that accept a model
 * selection.
 */
import { expect, test } from 'vitest';
import { TestEngine } from '../testEngine';

const practice = { instanceId: 'practice', model: 'practice-1' };

test('model groups survive a restart, ordered by last change and without deleted bots', async () => {
  let tolva = await TestEngine.start();
  const { id: botId } = await tolva.mainBot();
  // The default fields are untidy on purpose: the name has spaces around it and "gone" is not a
  // bot. The list must return the name trimmed and only the real bot. `fields` replaces defaults
  // of the same name.
  const save = (id: string, fields: object = {}) =>
    tolva.call('POST', '/api/tolva-model-groups', {
      id,
      name: ` ${id} `,
      botIds: [botId, 'gone'],
      fallback: [{ ...practice, effort: 'high' }],
      ...fields,
    });
  await save('one', { modelSelection: practice });
  await save('two');
  // Saving "one" again moves it behind "two". It also replaces the whole group: the earlier
  // `modelSelection` is missing from the expected list because this save does not send it.
  await save('one', { name: 'First' });
  // Six fallback models are too many. The group is refused as a whole, so "three" is not in the
  // list below.
  expect(await save('three', { fallback: Array(6).fill(practice) })).toMatchObject({
    status: 400,
    body: { field: 'fallback' },
  });

  tolva = await tolva.restart();
  const fallback = [{ ...practice, effort: 'high' }];
  expect((await tolva.call('GET', '/api/tolva-model-groups')).body.groups).toEqual([
    { id: 'two', name: 'two', botIds: [botId], fallback },
    { id: 'one', name: 'First', botIds: [botId], fallback },
  ]);
  await tolva.remove();
});

test('rejects an unavailable model for a bot, a thread and a new bot', async () => {
  const tolva = await TestEngine.start();
  const { id } = await tolva.mainBot();
  const { body } = await tolva.call<{ task: { threadId: string } }>(
    'POST',
    `/api/bots/${id}/tasks`,
    {},
  );
  const thread = `/api/bots/${id}/tasks/${body.task.threadId}`;
  const ask = (method: string, path: string, modelSelection: object) =>
    tolva.call(method, path, { name: 'New', modelSelection, requireAvailableModel: true });
  const calls = [
    ['PATCH', `/api/bots/${id}`],
    ['PATCH', thread],
    ['POST', '/api/bots'],
  ] as const;
  for (const [method, path] of calls) {
    expect(await ask(method, path, { instanceId: 'openai', model: 'gpt' })).toMatchObject({
      status: 409,
      body: { code: 'model_unavailable' },
    });
    // Any 2xx status passes, since creating a bot may answer with a different code than changing
    // one.
    expect((await ask(method, path, practice)).status).toBeLessThan(300);
  }
  await tolva.remove();
});
