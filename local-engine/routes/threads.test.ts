import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
beforeAll(async () => {
  tolva = await TestEngine.start();
});
afterAll(() => tolva.remove());

interface Page {
  threads: { title: string }[];
  nextBefore: string | null;
  total: number;
}

test('threads are found by a part of their title in any letters, page by page', async () => {
  const path = `/api/bots/${(await tolva.mainBot()).id}`;
  for (const title of ['Лиссабон летом', '100 % cotton', 'Ещё раз ЛИССАБОН', 'Porto']) {
    await tolva.call('POST', `${path}/tasks`, { title });
  }
  const find = async (query: string) => {
    const { body } = await tolva.call<Page>('GET', `${path}/threads?${query}`);
    return { ...body, titles: body.threads.map(({ title }) => title) };
  };
  const first = await find(`q=${encodeURIComponent('лиссабон')}&limit=1`);
  expect(first).toMatchObject({ titles: ['Ещё раз ЛИССАБОН'], total: 2, hasMore: true });
  const rest = await find(`q=${encodeURIComponent('лиссабон')}&before=${first.nextBefore}`);
  expect(rest).toMatchObject({ titles: ['Лиссабон летом'], total: 2, hasMore: false });
  expect((await find(`q=${encodeURIComponent('0 %')}`)).titles).toEqual(['100 % cotton']);
});

test('the inbox names what is asked; the export has it too, with files by name and no secrets', async () => {
  const { id: bot, threadId } = await tolva.mainBot();
  await tolva.call('POST', '/api/vault/secrets', { name: 'Door', value: 'walrus-77', bots: [bot] });
  const file = await tolva.call<{ path: string }>('POST', '/api/files?name=plan.txt', 'a plan');
  await tolva.send(
    `The code is walrus-77\n\n<attached-file path="${file.body.path}" name="plan.txt" />`,
  );
  await tolva.idle();
  const { card } = await tolva.ask('question');
  const inbox = await tolva.call<{ rows: { title: string }[] }>('GET', '/api/inbox');
  expect(inbox.body.rows[0]?.title).toBe(card?.title);
  const answer = { requestId: card?.requestId, behavior: 'answer', message: 'Saturday' };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, answer);
  await tolva.idle();

  const { body } = await tolva.call('GET', `/api/tolva-export/thread/${threadId}?days=all`);
  expect(body).toContain(`**${card?.title}** Saturday`);
  expect(body).toMatch(/The code is •••\n\n📎 plan\.txt\n/);
  expect(body).not.toContain('attached-file');
});
