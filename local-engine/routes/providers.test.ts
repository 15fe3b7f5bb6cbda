/*
 * Runs the settings routes against a real test engine, over its HTTP interface. One test follows
 * switches through a change, a refused change and a restart, the other finds the limit on stored
 * provider keys.
 */
import { expect, test } from 'vitest';
import { TestEngine } from '../testEngine';

test('feature and privacy settings take effect and survive a restart', async () => {
  let tolva = await TestEngine.start();
  const { id: botId } = await tolva.mainBot();
  const change = (fields: object) => tolva.call('PATCH', '/api/config', fields);
  const suggest = async () => {
    const { threadId } = await tolva.mainBot();
    return (await tolva.call('POST', '/api/suggested-reply', { botId, threadId })).body.text;
  };
  const skills = async () => (await tolva.call('GET', '/api/skill-burgers')).body.skills;
  await tolva.call('POST', `/api/bots/${botId}/skills`, { name: 'plan', text: 'Plans the week' });
  // The suggestion and the skill must be there before the switches go off. Otherwise the empty
  // results further down would prove nothing.
  await tolva.ask('table');
  expect(await suggest()).not.toBe('');
  expect(await skills()).toContainEqual(expect.objectContaining({ botId, name: 'plan' }));

  await change({ features: { suggestedReplies: false } });
  await change({ features: { skillBurger: false }, privacy: { offTheGrid: false } });
  expect(await suggest()).toBe('');
  expect(await skills()).toEqual([]);
  // A text is no valid flag. The check after the restart finds usageData still false, so the
  // refused value was not stored.
  expect(await change({ privacy: { usageData: 'yes' } })).toMatchObject({
    status: 400,
    body: { field: 'privacy.usageData' },
  });

  tolva = await tolva.restart();
  expect((await tolva.call('GET', '/api/config')).body).toMatchObject({
    features: { suggestedReplies: false, skillBurger: false, threadTabs: true, browser: true },
    privacy: { offTheGrid: false, usageData: false },
  });
  await tolva.remove();
});

test('refuses more keys than the settings can list quickly', async () => {
  const tolva = await TestEngine.start();
  const save = (from: number, count: number) => {
    const keys = Array.from({ length: count }, (_, index) => [`KEY_${from + index}`, 'key']);
    const opencodeGo = { providerKeys: Object.fromEntries(keys) };
    return tolva.call('PATCH', '/api/config', { opencodeGo });
  };
  expect((await save(0, 200)).status).toBe(200);
  // These are KEY_200 to KEY_399, which would make 400 together with the stored ones. The limit
  // therefore counts the total and not only the keys of one request.
  expect((await save(200, 200)).status).toBe(400);
  // The same 200 names replace themselves, so the total does not grow and the change is accepted.
  expect((await save(0, 200)).status).toBe(200);
  await tolva.remove();
});
