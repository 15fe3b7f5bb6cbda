/*
 * Tests how repeated imports recognise the bots and chats they brought before. The tests send
 * documents to the import and sync routes of a real engine and compare the returned bot ids, or
 * look into its database. All of them share one engine, so what one test imports is still there
 * for the next. Agents are given either as a package or, for chats, as an export archive made in
 * memory.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ImportPlatform } from '../../src/engine/migration/migrationDocument';
import { packageToMigration } from '../../src/engine/migration/packageToMigration';
import { convertExportZip } from '../../src/migration/converters/convertExportZip';
import { createZip } from '../../src/migration/testing/writeZip';
import { TestEngine } from '../testEngine';
import { reportInterruptedImports } from './reportInterruptedImports';

let engine: TestEngine;
beforeAll(async () => {
  engine = await TestEngine.start();
});
afterAll(() => engine.remove());

interface Agent {
  key?: string;
  name: string;
  soul?: string;
  memory?: string;
  skills?: object[];
}

/**
 * Returns the bot ids in the order of the response, which lets the tests compare two imports
 * position by position.
 */
async function importAgents(platform: ImportPlatform, ...agents: Agent[]): Promise<string[]> {
  const document = packageToMigration({ package: { agents } }, platform);
  const path = '/api/tolva-migration/import';
  const { body } = await engine.call<{ bots: { id: string }[] }>('POST', path, { document });
  return body.bots.map(({ id }) => id);
}

const skills = [{ name: 'Soup', instructions: 'Stir.' }];
const mine = { name: 'Researcher', soul: 'Name your sources.', memory: '- Reads the trade press' };
const id = '5b0e7b0c-3a51-4a0e-9d0c-0c4f1f7a1d01';

// Each row holds the matching trait, the platform, the earlier agent, the later agent and whether
// both should be one bot. A name alone is not enough: it takes the same memory, instructions or
// skill as well. Keys outweigh both: the same key joins Ida and Eda, and different keys part two
// agents that are otherwise equal.
test.each<[string, ImportPlatform, Agent, Agent, boolean]>([
  ['same memory', 'custom_other', mine, { ...mine, soul: 'Be quick.' }, true],
  ['same instructions', 'custom_other', mine, { ...mine, memory: '- Likes maps' }, true],
  ['only the name', 'custom_other', mine, { name: 'Researcher', soul: 'Be quick.' }, false],
  ['nothing but the name', 'custom_other', mine, { name: 'Researcher' }, false],
  ['same skill', 'grok_bot', { name: 'Cook', skills }, { name: 'Cook', soul: 'Hm.', skills }, true],
  [
    'same id',
    'custom_other',
    { key: id, name: 'Ida' },
    { key: id, name: 'Eda', soul: 'Hm.' },
    true,
  ],
  [
    'other id',
    'custom_other',
    { ...mine, key: id },
    { ...mine, key: id.replace('5b', '6c') },
    false,
  ],
  ['a number as its key', 'grok_bot', { name: 'Вера' }, { name: 'Анна' }, false],
])(
  'whether a bot with %s in a file of %s is the same',
  async (_, platform, earlier, later, isSame) => {
    // Forgets the agents of earlier rows, many of which are called Researcher too and could be
    // recognised here.
    engine.engine.db.run('DELETE FROM importedAgents');
    const [first] = await importAgents(platform, earlier);
    const [second] = await importAgents(platform, later);
    // Compares ids, so it holds for both outcomes: equal ids if the bot was recognised, different
    // ones if a second was made.
    expect(second === first).toBe(isSame);
    // Neither has taken the place of the other.
    expect(await importAgents(platform, earlier)).toEqual([first]);
    // Importing the later agent last shows that the repeat of the earlier one has not changed whom
    // it belongs to.
    expect(await importAgents(platform, later)).toEqual([second]);
  },
);

test('bots of one name stay who they are, whichever is used and however they are listed', async () => {
  // Gives four agents, two for each name. Those with the same name share the line about tea, so
  // that line alone cannot tell them apart.
  const agents = ['Помощник', 'Helper'].flatMap((name) => [
    { name, soul: 'Answer letters.', memory: '- Writes to Ida\n- Likes tea' },
    { name, soul: 'Count the money.', memory: '- Likes tea' },
  ]);
  const ids = await importAgents('grok_bot', ...agents);
  expect(new Set(ids).size).toBe(4);
  // Writes to the second bot of each name only, so that recent use would favour it if it played a
  // part in the choice.
  for (const id of [ids[1], ids[3]]) {
    await engine.call('POST', `/api/bots/${id}/messages`, { text: 'thanks', sendId: `to ${id}` });
  }
  expect(await importAgents('grok_bot', ...agents)).toEqual(ids);
  // The ids must follow the agents, not their places in the file.
  expect(await importAgents('grok_bot', ...agents.toReversed())).toEqual(ids.toReversed());
});

test('who has received a text is read once, however many agents of a file have it', async () => {
  // The twins are equal in everything, so which of them gets which bot does not matter; the ids
  // are compared as sets.
  const twins = Array.from({ length: 50 }, () => ({ name: 'Twin', memory: '- Likes tea' }));
  const ids = await importAgents('grok_bot', ...twins);
  // Set up after the first import, so that only the reads of the second are counted.
  const query = vi.spyOn(engine.engine.db, 'all');
  expect(new Set(await importAgents('grok_bot', ...twins))).toEqual(new Set(ids));
  const reads = query.mock.calls.filter(([sql]) => /^SELECT botId FROM importedParts/.test(sql));
  // Guards the next check: if the query were worded differently, nothing would match and zero
  // reads would pass as few.
  expect(reads.length).toBeGreaterThan(0);
  // One read per agent would give 50.
  expect(reads.length).toBeLessThan(twins.length);
});

test('the assistants of two accounts, who describe themselves, become two bots', async () => {
  const ada = { name: 'ChatGPT', soul: 'Be brief.', memory: '- Ada plays the cello' };
  const bea = { name: 'ChatGPT', soul: 'Be funny.', memory: '- Bea has a boat' };
  // The imports run one after the other, so the second could take the bot of the first for its
  // own. Name and platform are equal; only the texts differ.
  const ids = [await importAgents('chatgpt_dots', ada), await importAgents('chatgpt_dots', bea)];
  expect(ids[1]).not.toEqual(ids[0]);
  // The instructions are new, but the memory still leads to the first bot.
  const later = { ...ada, soul: 'Be exact.' };
  expect(await importAgents('chatgpt_dots', later)).toEqual(ids[0]);
});

test('an interrupted import of several bots is reported once', async () => {
  await importAgents('grok_bot', { name: 'Tom' }, { name: 'Tim' });
  // Sets by hand the mark of an import that has not finished, on both agents.
  engine.engine.db.run("UPDATE importedAgents SET isIncomplete = 1 WHERE name IN ('Tom', 'Tim')");
  reportInterruptedImports(engine.engine);
  const sql = "SELECT 1 FROM messages WHERE record ->> '$.incident' LIKE 'import:%'";
  // Two bots are marked, yet a single message is expected for them together.
  expect(engine.engine.db.all(sql)).toHaveLength(1);
});

/** Exports one chat, which has the id of its account. Each text is a message of its own. */
const convert = (account: string, texts: string[], project?: string) =>
  convertExportZip(
    createZip({
      'users.json': [{ uuid: account }],
      'projects.json': project ? [{ uuid: project, name: project }] : [],
      'conversations.json': [
        {
          uuid: account,
          name: account,
          project_uuid: project,
          chat_messages: texts.map((text) => ({ uuid: text, sender: 'human', text })),
        },
      ],
    }),
  );
/**
 * The fields of the record stand beside the document in the body of the request.
 */
const call = async (path: string, document: object, record?: object) =>
  (await engine.call('POST', `/api/tolva-migration/${path}`, { document, ...record })).body;
/**
 * Gives only imported chats; threads that began in the engine lack the field that is checked here.
 */
const listChats = (botId = '') =>
  engine.engine.db.all<{ title: string }>(
    "SELECT title FROM threads WHERE botId = ? AND record ->> '$.importedFrom' IS NOT NULL",
    botId,
  );

// Each account has one chat named after it, so the titles in a bot show whose chats it holds.
test('the chats of a second account never get into the bot of the first', async () => {
  const importChat = async (account: string) => {
    const { bots } = await call('import', await convert(account, ['Hello']));
    return (bots as { id: string }[])[0]?.id;
  };
  const [home, work] = [await importChat('home'), await importChat('work')];
  // Names the bot of the second account on purpose, although the next document comes from the
  // first.
  const record = { record_id: 'claude_duet:claude-main', bot_id: work };
  // The text of a message is also its id, so "Hello" is recognised and only "Roses" is new.
  const newer = await convert('home', ['Hello', 'Roses']);
  expect(await call('sync', newer, record)).toMatchObject({ added: 1, unchanged: 1 });
  // This account is unknown so far. Its chat is added, but the lists below show it in neither of
  // the two bots.
  expect(await call('sync', await convert('club', ['Chess']), record)).toMatchObject({ added: 1 });
  expect([listChats(home), listChats(work)]).toEqual([[{ title: 'home' }], [{ title: 'work' }]]);
});

test('new messages reach a chat that was moved into a project without a bot', async () => {
  const { bots } = await call('import', await convert('moved', ['Hello']));
  // The same chat, now with a project for which no bot has been imported in this test.
  const newer = await convert('moved', ['Hello', 'Roses'], 'Garden');
  expect(await call('sync', newer)).toMatchObject({ added: 1, unchanged: 1 });
  // Still one chat: the new message has joined it, and no second copy was made in this bot.
  expect(listChats((bots as { id: string }[])[0]?.id)).toHaveLength(1);
});
