/*
 * Sends team files to the import route of a running engine and checks the answers, the notes and
 * the rows in its database. All tests share one engine that is started once, so the bots of
 * earlier tests stay in it. Later checks therefore compare with the names listed before, or look
 * only at the bot whose id came back.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { TestEngine } from '../testEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await TestEngine.start();
});
afterAll(() => engine.remove());

const importTeam = (file: unknown) =>
  engine.call<{ bots: { id: string }[]; offeredSkills: string[]; code: string }>(
    'POST',
    '/api/teams/import?mode=add',
    file,
  );
const listNames = async () =>
  (await engine.call<{ bots: { name: string }[] }>('GET', '/api/bots')).body.bots.map(
    ({ name }) => name,
  );
const times = <Item>(count: number, create: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => create(index));

it('answers other requests while it adds a large team', async () => {
  const skills = times(20_000, (index) => ({ name: `skill-${index}`, instructions: 'Do it.' }));
  let isDone = false;
  const importing = importTeam({ agents: [{ name: 'Large', skills }] }).finally(() => {
    isDone = true;
  });
  // Samples the table while the request runs. Some sample has to lie strictly between 0 and
  // 20,000, which shows that the import lets the event loop in. If it ran in one go, only those
  // two ends could be seen.
  const counts = new Set<number>();
  while (!isDone) {
    await wait(5);
    const sql = "SELECT COUNT(*) AS count FROM skills WHERE name LIKE 'skill-%'";
    counts.add(engine.engine.db.first<{ count: number }>(sql)?.count ?? 0);
  }
  const { status, body } = await importing;
  expect([status, body.offeredSkills.length]).toEqual([201, 20_000]);
  expect([...counts].some((count) => count > 0 && count < 20_000)).toBe(true);
});

// The last case fails only at its second bot, when the first one with its skill has had its turn,
// so nothing of that one may remain either.
it.each<[string, number, unknown]>([
  ['without agents', 400, { agents: [] }],
  ['that is no object', 400, [1]],
  ['with more bots than there is room for', 409, { agents: times(600, () => ({ name: 'New' })) }],
  [
    'whose second bot cannot be created',
    409,
    {
      agents: [
        { name: 'New', skills: [{ name: 'a', instructions: 'First.' }] },
        { name: 'New', moved_from: { migration_id: 'mig_unknown', source_agent_id: 'a' } },
      ],
    },
  ],
])('adds nothing of a file %s', async (_, status, file) => {
  const before = await listNames();
  expect((await importTeam(file)).status).toBe(status);
  expect(await listNames()).toEqual(before);
});

it('keeps all lines of notes that have the same name in different folders', async () => {
  // Each line has 40 letters of two bytes, so the 6,000 lines take more than 480,000 bytes and are
  // expected in three notes. Joined in order, these must give back each line in the order of the
  // folders.
  const texts = times(300, (note) =>
    times(20, (line) => `Note ${note}, line ${line}: ${'ж'.repeat(40)}`).join('\n'),
  );
  const memory = Object.fromEntries(texts.map((text, index) => [`${index}/plan.md`, text]));
  const { body } = await importTeam({ agents: [{ name: 'Planner', seed: { memory } }] });
  const read = async (name: string) => {
    const path = `/api/bots/${body.bots[0]?.id}/memory/file?path=memory/${name}.md`;
    return String((await engine.call('GET', path)).body.text);
  };
  const parts = await Promise.all(['plan', 'plan-2', 'plan-3'].map(read));
  expect(parts.join('').trimEnd().split('\n')).toEqual(texts.join('\n').split('\n'));
});

it('gives skills with the same name different ones, and leaves out those without a text', async () => {
  // The third skill becomes “a-2”. For the fourth, “a-3” is taken by “a 3”, so it becomes “a-4”.
  const skills = ['a', 'a 3', 'a', 'a'].map((name, at) => ({ name, instructions: `Text ${at}` }));
  // One of these has only a header and the other nothing at all, so 4 of the 6 skills remain.
  skills.push({ name: 'b', instructions: '---\nname: b\n---\n' }, { name: 'c', instructions: '' });
  const { body } = await importTeam({ agents: [{ name: 'Clashes', skills }] });
  expect(body.offeredSkills).toHaveLength(4);
  const sql = 'SELECT name FROM skills WHERE botId = ? ORDER BY rowid';
  const names = engine.engine.db.all<{ name: string }>(sql, body.bots[0]?.id ?? null);
  expect(names.map(({ name }) => name)).toEqual(['a', 'a-3', 'a-2', 'a-4']);
});
