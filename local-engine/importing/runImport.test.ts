/*
 * Tests the import of chats and bots from other assistants against a running engine. A test
 * typically builds an export as a zip in memory, has the converters turn it into a migration
 * document, posts that to the import route and reads the result back through other routes or
 * straight from the database. Most tests share one engine and nothing is cleared between them, so
 * bots and chats pile up; tests therefore use their own chat ids, titles, accounts or search
 * words, or compare counts from before and after. The tests that restart the engine in the middle
 * of an import start their own.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { MigrationDocument } from '../../src/engine/migration/migrationDocument';
import { packageToMigration } from '../../src/engine/migration/packageToMigration';
import { expectSinglePass } from '../../src/engine/testSpeed';
import { convertExportZip } from '../../src/migration/converters/convertExportZip';
import { readAgentExportText } from '../../src/migration/converters/readAgentExportText';
import { plantedSecrets } from '../../src/migration/testing/plantedSecrets';
import { writeZip } from '../../src/migration/testing/writeZip';
import { TestModel, toolCall } from '../integrations/models/testModel';
import { TestEngine } from '../testEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await TestEngine.start();
});
afterAll(() => engine.remove());

const DAY = 24 * 60 * 60 * 1000;
/**
 * Day 0 is 1 January 2024, so at(1) is 2 January 00:00 UTC and at(1, 30) is half an hour later.
 * Plain millisecond arithmetic in UTC keeps the results the same in whatever time zone the tests
 * run.
 */
const at = (day: number, minute = 0) =>
  new Date(Date.UTC(2024, 0, 1) + day * DAY + minute * 60_000).toISOString();

/**
 * A message in short form. If `by` is missing, the message counts as written by the human.
 */
interface StoredMessage {
  id: string;
  text: string;
  by?: string;
}

/**
 * Messages are dated one minute apart, by their position, from the start of day 1. `more` is
 * spread last, so it can add a field such as `project_uuid` or replace a default such as
 * `updated_at`.
 */
const chat = (uuid: string, name: string, chatMessages: StoredMessage[], more = {}) => ({
  uuid,
  name,
  created_at: at(1),
  updated_at: at(2),
  chat_messages: chatMessages.map(({ id, text, by = 'human' }, minute) => ({
    uuid: id,
    text,
    sender: by,
    created_at: at(1, minute),
  })),
  ...more,
});

/**
 * Importing this into a new chat adds 2 messages. Several tests use it under different chat ids
 * and still expect 2 added, so a message id needs to be unique within its chat but not across
 * chats.
 */
const garden = [
  { id: 'm1', text: 'Which apples keep until spring?' },
  { id: 'm2', text: 'Boskoop and Idared, in a cool cellar.', by: 'assistant' },
];

/**
 * The project is in every export made here, so a document has two agents even if no chat belongs
 * to the project: the main assistant first, then Garden. Its one document, pruning.md, arrives as
 * a skill of Garden. The month in Date.UTC counts from 0, so the fixed date is 1 June.
 */
const convertClaudeExport = (chats: object[], memory = 'The user is called Ada.') =>
  convertExportZip(
    writeZip([
      { name: 'users.json', content: JSON.stringify([{ uuid: 'ada' }]) },
      { name: 'conversations.json', content: JSON.stringify(chats) },
      { name: 'memories.json', content: JSON.stringify([{ conversations_memory: memory }]) },
      {
        name: 'projects.json',
        content: JSON.stringify([
          {
            uuid: 'p1',
            name: 'Garden',
            description: 'All about the orchard',
            prompt_template: 'Answer like a gardener.',
            docs: [{ filename: 'pruning.md', content: 'Cut in winter.' }],
          },
        ]),
      },
    ]),
    Date.UTC(2024, 5, 1),
  );

/**
 * The part of the import's answer that the tests read. The archive counts are messages, not chats:
 * one new chat with two messages gives `added: 2`.
 */
interface Answer {
  bots: { id: string; name: string }[];
  passport_saved: number;
  archive: { added: number; updated: number; unchanged: number; total_in_archive: number };
}

/**
 * `more` is put beside the document in the request body, for example to send `disabled_card_ids`.
 */
const importDocument = (document: object, more = {}) =>
  engine.call<Answer>('POST', '/api/tolva-migration/import', { document, ...more });

/**
 * Hidden bots are included: a later test hides a bot and still expects the same number.
 */
const countBots = async () =>
  (await engine.call<{ bots: unknown[] }>('GET', '/api/bots')).body.bots.length;

it('creates bots with the memory of the old assistant, and search finds its chats', async () => {
  const document = await convertClaudeExport([
    chat('c1', 'Apples', garden, { project_uuid: 'p1' }),
  ]);
  const { status, body } = await importDocument(document);
  expect(status).toBe(200);
  const [main, gardener] = body.bots as [Answer['bots'][0], Answer['bots'][0]];
  expect([main.name, gardener.name]).toEqual(['Claude', 'Garden']);
  expect(body.archive).toEqual({ added: 2, updated: 0, unchanged: 0, total_in_archive: 2 });

  const get = async (path: string) => JSON.stringify((await engine.call('GET', path)).body);
  expect(await get(`/api/bots/${main.id}/memory`)).toContain('The user is called Ada.');
  expect(await get(`/api/bots/${gardener.id}/instructions`)).toContain('Answer like a gardener.');
  // The project's document became a skill, but an import leaves it switched off until the user
  // decides.
  expect(await get(`/api/bots/${gardener.id}/skills`)).toContain('"enabled":false');
  const threads = (query: string) => get(`/api/bots/${gardener.id}/threads?state=open${query}`);
  // Kept as JSON text, so the comparison at the end of the test notices a change in any field or
  // in the order of the list.
  const listed = await threads('');
  expect(listed).toContain('Apples');
  expect(await threads('&q=apple')).toContain('Apples');
  const { body: found } = await engine.call<{ results: { threadId: string; role: string }[] }>(
    'GET',
    '/api/tolva-search?scope=messages&q=boskoop',
  );
  // The search word is in lower case while the message says “Boskoop”, so this also covers
  // matching without regard to case. The export's sender “assistant” is stored as the role “bot”.
  expect(found.results).toMatchObject([{ botId: gardener.id, threadTitle: 'Apples', role: 'bot' }]);
  const messages = await engine.messages(found.results[0]?.threadId);
  expect(messages.map(({ role, text }) => [role, text])).toEqual([
    ['user', garden[0]?.text],
    ['bot', garden[1]?.text],
  ]);
  // Opening the chat must not move it in the list.
  await engine.call('POST', `/api/bots/${gardener.id}/tasks/${found.results[0]?.threadId}`, {});
  expect(await threads('')).toBe(listed);
});

it('the new main chat says once where the imported chats are', async () => {
  const document = await convertClaudeExport([
    chat('w1', 'Whales', garden),
    chat('w2', 'Winter tyres', garden, { updated_at: at(9) }),
  ]);
  // The other exports here come from the account “ada”, whose bots already exist in the shared
  // engine. A different account makes this import create new bots, and so a new main chat to look
  // into.
  const users = { ...document.source, source_account: 'somebody-new' };
  const changedDocument = { ...document, migration_id: 'mig_words', source: users };
  const { body } = await importDocument(changedDocument);
  const { body: listed } = await engine.call<{ bots: { id: string; threadId: string }[] }>(
    'GET',
    '/api/bots',
  );
  const main = listed.bots.find(({ id }) => id === body.bots[0]?.id)?.threadId;
  const readTexts = async () => (await engine.messages(main)).map(({ text }) => text);
  const [first, ...others] = await readTexts();
  // The 2 counts chats, although four messages were imported. “Winter tyres” is the newest because
  // its `updated_at` is day 9, while “Whales” keeps the default of day 2.
  expect(first).toMatch(/^Your chats from Claude are here: 2\. The newest is “Winter tyres”/);
  expect(others).toEqual([]);
  const path = `/api/threads/${main}/messages`;
  // The note is stored once but worded when it is read: the same message comes back in Russian or
  // English depending on the header of the request.
  const readIn = async (language: string) => {
    const headers = { 'accept-language': language };
    type Read = { messages: { text: string }[] };
    return (await engine.call<Read>('GET', path, undefined, headers)).body.messages[0]?.text;
  };
  expect(await readIn('ru')).toMatch(/^Здесь ваши чаты из Claude: 2\. .*«Winter tyres»/);
  expect(await readIn('en')).toBe(first);
  await importDocument(changedDocument);
  expect(await readTexts()).toEqual([first]);
});

it('imports a chat with half an emoji, and recognises it the next time', async () => {
  const chatMessages = [{ id: 'h1', text: 'Tea HALF' }];
  const whole = JSON.stringify(
    await convertClaudeExport([chat('c0', 'Tea HALF', chatMessages)], ''),
  );
  const document = JSON.parse(whole.replaceAll('HALF', '\\ud83d'));
  expect((await importDocument(document)).body.archive).toMatchObject({ added: 1 });
  const { body } = await engine.call('POST', '/api/tolva-migration/sync', { document });
  expect(body).toMatchObject({ updated: 0, unchanged: 1 });
});

it('an imported bot can search and read its old chats', async () => {
  const chatMessages = Array.from({ length: 90 }, (_, at) => ({
    id: `v${at}`,
    text: at === 30 ? 'The vinegar is from Ida' : `Line ${at} ${'long '.repeat(60)}`,
  }));
  const { body } = await importDocument(
    await convertClaudeExport([chat('c6', 'Pickles', chatMessages)]),
  );
  const [{ id }] = body.bots as [Answer['bots'][0]];
  const model = await TestModel.start();
  try {
    const server = { displayName: 'My server', url: model.url, key: 'x' };
    const { instanceId } = (await engine.call('POST', '/api/instances/openai-compat', server)).body;
    const modelSelection = { instanceId, model: 'large' };
    // At 0:30 UTC it is still the day before in New York.
    const home = { 'x-tolva-time-zone': 'America/New_York' };
    await engine.call('PATCH', `/api/bots/${id}`, { modelSelection }, home);
    const { bots } = (
      await engine.call<{ bots: { id: string; threadId: string }[] }>('GET', '/api/bots')
    ).body;
    const threadId = bots.find((bot) => bot.id === id)?.threadId;
    // Plays one turn in which the model calls a tool, and returns what the tool gave back. The
    // first scripted reply makes the call and the second ends the turn, so the last request to the
    // model holds the result. All turns share one thread, hence the search for the last tool
    // message. The random part of `sendId` keeps two calls of the same tool from looking like one
    // message sent twice.
    const ask = async (name: string, input: object) => {
      const calls = [toolCall(name, input)];
      model.replies = [{ calls }, { text: 'Done.' }];
      const sendId = `${name} ${Math.random()}`;
      await engine.call('POST', `/api/bots/${id}/messages`, { text: 'Look', threadId, sendId });
      await engine.waitUntilIdle(threadId);
      return String(
        model.requests.at(-1)?.messages.findLast(({ role }) => role === 'tool')?.content,
      );
    };
    // Finds the first ten-character mark in a tool's answer, either right after an opening bracket
    // or after the word “with”. It gives undefined if there is none.
    const findMessageMark = (text: string) => /(?:\[|with )([0-9a-f-]{10})\]/.exec(text)?.[1];
    const found = await ask('session_search', { words: 'vinegar' });
    const part = await ask('read_chat', { mark: findMessageMark(found) });
    expect(part).toContain('"Pickles"');
    // This is message 30, dated at(1, 30), which is 2024-01-02 00:30 UTC. The expected date is one
    // day earlier because the bot's home zone is New York; in UTC the line would carry 2024-01-02.
    expect(part).toContain('2024-01-01, user: The vinegar is from Ida');
    expect(part).toContain('Line 29');
    expect(part).not.toContain('Line 89');
    // The first part carries a mark of its own, and reading from there reaches the end of the
    // chat.
    expect(await ask('read_chat', { mark: findMessageMark(part) })).toContain('Line 89');
  } finally {
    await model.stop();
  }
});

it('an imported chat is read-only, but a fork of it can continue', async () => {
  // Nearly 600 characters long, with the search word at the very end. The check on the model's
  // request below compares the whole text, so a fork that passed on a shortened version would
  // fail.
  const recipe = `${'Stir it well. '.repeat(40)}Then let the quinces rest.`;
  const chatMessages = [
    { id: 'q1', text: 'Jelly?' },
    { id: 'q2', text: recipe, by: 'assistant' },
  ];
  const document = await convertClaudeExport([chat('c5', 'Winter', chatMessages)]);
  const [{ id }] = (await importDocument(document)).body.bots as [Answer['bots'][0]];
  const model = await TestModel.start();
  const server = { displayName: 'Another server', url: model.url, key: 'x' };
  const { instanceId } = (await engine.call('POST', '/api/instances/openai-compat', server)).body;
  await engine.call('PATCH', `/api/bots/${id}`, { modelSelection: { instanceId, model: 'large' } });
  const { body: found } = await engine.call<{ results: Record<string, string>[] }>(
    'GET',
    '/api/tolva-search?scope=messages&q=quinces',
  );
  const { threadId, messageId } = found.results[0] ?? {};
  // The thread is part of `sendId`, so writing to the original and to each fork counts as separate
  // messages.
  const write = (place: unknown) =>
    engine.call('POST', `/api/bots/${id}/messages`, {
      ...{ text: 'And pears?', threadId: place, sendId: `send ${place}` },
    });
  expect(await write(threadId)).toMatchObject({ status: 409, body: { code: 'read_only' } });
  const thumb = `/api/threads/${threadId}/messages/${messageId}/reactions`;
  const liked = await engine.call('POST', thumb, { emoji: '👍', on: true });
  expect(liked).toMatchObject({ status: 409, body: { code: 'read_only' } });
  // Being refused is not enough: the chat must still hold just the two imported messages.
  expect(await engine.messages(threadId)).toHaveLength(2);
  // Forks at the message that the search found. That is the answer, the last message of the chat,
  // so a fork contains both the question and the recipe.
  const fork = async () => {
    const path = `/api/bots/${id}/tasks/${threadId}/forks`;
    const { body } = await engine.call<{ task: { threadId: string } }>('POST', path, { messageId });
    return body.task.threadId;
  };
  const forkId = await fork();
  expect((await write(forkId)).status).toBe(200);
  await engine.waitUntilIdle(forkId);
  expect(model.requests.at(-1)?.messages).toContainEqual({ role: 'assistant', content: recipe });

  // A second fork, because the first has already been continued. After compacting, the earlier
  // messages should reach the model as a summary, so the old question must not appear word for
  // word in the next request.
  const summarizedId = await fork();
  await engine.call('POST', `/api/threads/${summarizedId}/compact`, {});
  await write(summarizedId);
  await engine.waitUntilIdle(summarizedId);
  await model.stop();
  // The old assistant has answered this question.
  expect(JSON.stringify(model.requests.at(-1)?.messages)).not.toContain('Jelly?');
});

it('imports an edited first question as another version, and tool output as plain text', async () => {
  // No message in the chat has this id. Both e1 and e3 name it as their parent, so they become two
  // beginnings of the same chat, each with `parentId` null.
  const beginning = '00000000-0000-4000-8000-000000000000';
  const chatMessages = [
    { id: 'e1', text: 'Plums?', answers: beginning },
    { id: 'e2', text: '# A page\nabout plums', by: 'tool', answers: 'e1' },
    { id: 'e3', text: 'Damsons?', answers: beginning },
    { id: 'e4', text: 'In September.', by: 'assistant', answers: 'e3' },
  ];
  const tree = chat('c9', 'Fruit', chatMessages);
  // `chat` copies just the fields it knows and drops `answers`, so the parents are added back here
  // by position.
  const chat_messages = tree.chat_messages.map((message, index) => ({
    ...message,
    parent_message_uuid: chatMessages[index]?.answers,
  }));
  await importDocument(await convertClaudeExport([{ ...tree, chat_messages }]));
  const { body } = await engine.call<{ results: { threadId: string }[] }>(
    'GET',
    '/api/tolva-search?scope=messages&q=damsons',
  );
  const messages = await engine.messages(body.results[0]?.threadId);
  const [plums, page, damsons, september] = messages;
  expect(messages.map(({ parentId }) => parentId)).toEqual([null, plums?.id, null, damsons?.id]);
  // The fence keeps “# A page” from being shown as a heading. The assistant's answer below gets no
  // such fence.
  expect(page?.text).toBe('```text\n# A page\nabout plums\n```');
  expect(september?.text).toBe('In September.');
});

/** A ChatGPT chat in which every message answers the one before. `[id, minute]`: questions start with q. */
const convertChatGptExport = (id: string, messages: [id: string, minute: number][]) => {
  // Each message is linked to its neighbours in the array, whatever their dates say. The first
  // gets no parent and the last no children, as reading past either end gives undefined.
  const mapping = Object.fromEntries(
    messages.map(([key, minute], index) => {
      const author = { role: key.startsWith('q') ? 'user' : 'assistant' };
      const content = { parts: [`${key} of ${id}`] };
      // The creation time is in seconds, so a minute adds 60.
      const message = { id: key, author, content, create_time: 1_700_000_000 + minute * 60 };
      const [parent, child] = [messages[index - 1]?.[0], messages[index + 1]?.[0]];
      return [key, { id: key, parent, children: child ? [child] : [], message }];
    }),
  );
  // `current_node` names the last message of the list, which marks where the conversation stands
  // at the time of the export.
  const chats = [{ id, title: id, current_node: messages.at(-1)?.[0], mapping }];
  return convertExportZip(
    writeZip([
      { name: 'conversations.json', content: JSON.stringify(chats) },
      { name: 'user.json', content: JSON.stringify({ id: 'ada' }) },
    ]),
  );
};
/** Returns the chat in the order of the engine, and as the file that "Download conversation" gives. */
async function readChatGptChat(id: string) {
  // Looks the chat up by its title, so a title used with this helper must occur once in the shared
  // engine.
  const sql = 'SELECT id FROM threads WHERE title = ?';
  const threadId = engine.engine.db.first<{ id: string }>(sql, id)?.id;
  const messages = await engine.messages(threadId);
  const nameOf = (text = '') => text.split(' ', 1)[0];
  // Writes each message with its parent in front: “q1<a1” means that a1 answers q1. A message
  // whose parent is not found appears as its bare name.
  const parents = messages.map(({ text, parentId }) => {
    const parent = messages.find((one) => one.id === parentId);
    return parent ? `${nameOf(parent.text)}<${nameOf(text)}` : nameOf(text);
  });
  const path = `/api/tolva-export/thread/${threadId}?days=all`;
  const page = String((await engine.call('GET', path)).body);
  // The texts look like “a1 of Clocks”, so this collects “a1” from the lines that begin with such
  // a name, in the order of the page.
  return { parents, download: page.match(/^[qa]\d(?= of )/gm) };
}

it('keeps a chat in one piece if answers are dated before their questions', async () => {
  // Sorted by time, these would be a1, a3, q1, a2, q2, q3, which has answers ahead of their
  // questions. Only the links between the messages give the right order.
  const tree: [string, number][] = [
    ['q1', 5],
    ['a1', 1],
    ['q2', 7],
    ['a2', 6],
    ['q3', 9],
    ['a3', 2],
  ];
  const document = await convertChatGptExport('Clocks', tree);
  // Makes sure that the document really is in order of time, with a1 at minute 1 first. Otherwise
  // the test would pass without the engine having to restore anything.
  expect(document.agents[0]?.archive_threads[0]?.messages[0]?.text).toBe('a1 of Clocks');
  await importDocument(document);
  expect(await readChatGptChat('Clocks')).toEqual({
    parents: ['q1', 'q1<a1', 'a1<q2', 'q2<a2', 'a2<q3', 'q3<a3'],
    download: ['q1', 'a1', 'q2', 'a2', 'q3', 'a3'],
  });
});

it('keeps the end of a chat when an older export is imported after a newer one', async () => {
  const tree: [string, number][] = [
    ['q1', 1],
    ['a1', 2],
    ['q2', 3],
    ['a2', 4],
  ];
  const importChat = async (length: number) => {
    await importDocument(await convertChatGptExport('Ends', tree.slice(0, length)));
    return (await readChatGptChat('Ends')).download;
  };
  expect(await importChat(2)).toEqual(['q1', 'a1']);
  expect(await importChat(4)).toEqual(['q1', 'a1', 'q2', 'a2']);
  // The short export ends at a1. If the import took that as the current end of the chat, q2 and a2
  // would vanish from the download although they are still stored.
  expect(await importChat(2)).toEqual(['q1', 'a1', 'q2', 'a2']);
});

it('keeps the text of files that were attached to imported messages', async () => {
  const letter = { file_name: 'letter.txt', extracted_content: 'Dear quince growers' };
  // Made with `chat` just to get a message in the right shape; the attachment is added to it
  // below.
  const [message] = chat('c11', 'Letters', [{ id: 'l1', text: 'Shorter?' }]).chat_messages;
  const tree = chat('c11', 'Letters', []);
  await importDocument(
    await convertClaudeExport([
      { ...tree, chat_messages: [{ ...message, attachments: [letter] }] },
    ]),
  );
  const { body } = await engine.call<{ results: { threadId: string }[] }>(
    'GET',
    '/api/tolva-search?scope=messages&q=growers',
  );
  const [found] = await engine.messages(body.results[0]?.threadId);
  // The search word “growers” occurs only in the attached file, so finding this message shows that
  // the text of the file is stored and searchable as part of the message.
  expect(found?.text).toBe('Shorter?\n\n📎 letter.txt\n\n```text\nDear quince growers\n```');
});

it('imports a message with thousands of files quickly', async () => {
  const document = await convertClaudeExport([chat('f1', 'Files', garden)]);
  const message = document.agents[0]?.archive_threads[0]?.messages[0];
  if (!message) throw new Error('No message was converted.');
  message.attachments = Array.from({ length: 80_000 }, (_, index) => ({
    source_id: `file-${index}`,
    name: `${index}.txt`,
    status: 'metadata_only',
  }));
  // The same file as file-5 in another notation of its id. It must be recognised as a repetition:
  // 80,001 attachments go in, but 80,000 are expected in the text.
  message.attachments.push({
    source_id: 'file-service://file-5',
    name: 'copy of 5',
    status: 'metadata_only',
  });
  await expectSinglePass(async () => {
    expect((await importDocument(document)).body.archive.added).toBe(2);
  });
  // The import can answer before the work on long texts is finished, and the search below looks
  // for a file name near the end of a very long one.
  await engine.engine.longTexts.done;
  const { body } = await engine.call<{ results: { threadId: string }[] }>(
    'GET',
    '/api/tolva-search?scope=messages&q=79999.txt',
  );
  const [found] = await engine.messages(body.results[0]?.threadId);
  expect(found?.text.match(/📎/g)).toHaveLength(80_000);
});

it('adds the self-description of an assistant to the bot imported from its archive', async () => {
  const archive = await convertClaudeExport([chat('c10', 'Cherries', garden)]);
  // The shared engine already has bots called “Claude”. A name and an account of its own make sure
  // that the description below can match just the bot from this archive.
  for (const agent of archive.agents) agent.name = `${agent.name} the first`;
  archive.source.source_account = 'acct_cherries';
  const [{ id = '', name = '' } = {}] = (await importDocument(archive)).body.bots;
  const bot = { id, name };
  // Takes the route of a pasted self-description: JSON text, then a package, then a migration
  // document. The platform must be the one the archive came from, so that both can lead to the
  // same bot.
  const createSelfDescription = (name: string) => {
    const skills = [{ name: 'graft', instructions: 'Cut, join, tie.' }];
    const memories = ['The user is called Ada.', 'Grows cherries'];
    const one = { name, instructions: 'Be brief.', memories, skills };
    const { document } = readAgentExportText(
      JSON.stringify({ format: 'grok-bot-export', bots: [one] }),
    );
    return packageToMigration({ ...document }, 'claude_duet');
  };
  const description = createSelfDescription('Claude the first');
  // Two memories are sent but one is saved, since “The user is called Ada.” already came with the
  // archive.
  expect((await importDocument(description)).body).toMatchObject({
    bots: [bot],
    passport_saved: 1,
  });
  expect((await importDocument(description)).body.bots).toMatchObject([bot]);
  const get = async (part: string) =>
    JSON.stringify((await engine.call('GET', `/api/bots/${id}/${part}`)).body);
  expect(await get('memory')).toContain('Grows cherries');
  expect(await get('instructions')).toContain('Be brief.');
  expect((await get('skills')).match(/"name":"graft"/g)).toHaveLength(1);
  // The same content under an unknown name must go to another bot, so the name decides the match.
  const other = await importDocument(createSelfDescription('Somebody else'));
  expect(other.body.bots.map((one) => one.id)).not.toContain(id);
});

it('a repeated import adds nothing, and a newer export adds only what is new', async () => {
  const first = chat('c2', 'Bread', [{ id: 'b1', text: 'How much salt?' }]);
  const document = await convertClaudeExport([first]);
  // The second request arrives before the first has finished.
  const [one, other] = await Promise.all([importDocument(document), importDocument(document)]);
  const bots = await countBots();
  expect(one.body.archive).toMatchObject({ added: 1, unchanged: 0 });
  expect(other.body.archive).toMatchObject({ added: 0, unchanged: 1 });
  expect(other.body.bots).toEqual(one.body.bots);
  const [bot] = one.body.bots;
  await engine.call('PATCH', `/api/bots/${bot?.id}`, { hidden: true });
  // Hiding a bot does not make the import forget it. The same bot is returned instead of a new
  // copy, and the check below shows that it also stays hidden.
  expect((await importDocument(document)).body).toMatchObject({ bots: one.body.bots });
  const cards = document.agents.flatMap(({ passport }) => passport.cards.map(({ id }) => id));
  const refused = await importDocument(document, { disabled_card_ids: cards });
  expect(refused.body).toMatchObject({ passport_saved: 0, passport_skipped: cards.length });
  const { body: all } = await engine.call<{ bots: object[] }>('GET', '/api/bots');
  expect(all.bots).toContainEqual(expect.objectContaining({ id: bot?.id, hidden: true }));

  const chatMessages = [
    { id: 'b1', text: 'How much salt for a kilo of flour?' },
    { id: 'b2', text: 'Twenty grams.', by: 'assistant' },
  ];
  const newer = await convertClaudeExport([
    chat('c3', 'Soup', [{ id: 's1', text: 'Leek?' }]),
    chat('c2', 'Bread', chatMessages),
  ]);
  // b2 and s1 are new, which makes two added. The text of b1 has changed under the same id, so it
  // is updated rather than added.
  const counts = { added: 2, updated: 1, unchanged: 0 };
  const { body } = await engine.call('POST', '/api/tolva-migration/sync', { document: newer });
  expect(body).toMatchObject(counts);
  expect((await importDocument(newer)).body.bots).toEqual(one.body.bots);
  expect(await countBots()).toBe(bots);
  const { body: list } = await engine.call('GET', '/api/tolva-migration/imports');
  expect(list.imports).toContainEqual(
    expect.objectContaining({ record_id: 'claude_duet:claude-main', bot_name: 'Claude' }),
  );
});

it('stores a long memory in several notes', async () => {
  // About 375,000 characters in total. “Ж” takes two bytes in UTF-8, so a limit counted in bytes
  // is reached twice as early as one counted in characters.
  const facts = Array.from({ length: 250 }, (_, at) => `- Fact ${at}: ${'Ж'.repeat(1500)}`);
  const document = await convertClaudeExport([], facts.join('\n'));
  // A different source id gives this memory a bot of its own. Otherwise its notes would mix with
  // those of the Claude bot from the tests above.
  for (const agent of document.agents) agent.source_agent_id += '-memory';
  const [bot] = (await importDocument(document)).body.bots;
  const notes = engine.engine.db.all<{ text: string }>(
    'SELECT text FROM notes WHERE botId = ?',
    String(bot?.id),
  );
  expect(notes.length).toBeGreaterThan(1);
  // Finding 250 beginnings across the notes shows that splitting lost no fact and cut none off
  // from its number.
  expect(notes.flatMap(({ text }) => text.match(/Fact \d+:/g) ?? [])).toHaveLength(250);
});

it('adds thousands of memories quickly, and recognises them', async () => {
  const document = await convertClaudeExport([]);
  const [agent] = document.agents;
  const [card] = agent?.passport.cards ?? [];
  if (!agent || !card) throw new Error('No card was made.');
  // The text is also used as the source id of the agent, so each round fills a new bot. Should the
  // function run again, its 20,000 facts are new again and the expected number still holds.
  const setFacts = (text: string) => {
    agent.source_agent_id = text;
    agent.passport.cards = Array.from({ length: 20_000 }, (_, index) => ({
      ...{ ...card, id: `card ${index}`, title: `${text} ${index}.`, body: `${text} ${index}.` },
    }));
  };
  let tries = 0;
  await expectSinglePass(async () => {
    tries += 1;
    setFacts(`Likes ${tries}, number`);
    expect((await importDocument(document)).body.passport_saved).toBe(20_000);
    expect((await importDocument(document)).body.passport_saved).toBe(0);
  });
});

it('refuses endless texts outside of the chats, but takes years of chats and documents', async () => {
  const document = await convertClaudeExport([chat('c1', 'Apples', garden)]);
  const long = 'x'.repeat(6_000_000);
  const preview = (one: MigrationDocument) =>
    engine.call('POST', '/api/tolva-migration/preview', { document: one });
  const [agent] = document.agents;
  const [thread] = agent?.archive_threads ?? [];
  const [message] = thread?.messages ?? [];
  if (!agent || !thread || !message) throw new Error('The export has no message.');
  // Three messages of 6 million characters make 18 million in one chat. They need different source
  // ids, or they would be the same message three times.
  thread.messages = ['m1', 'm2', 'm3'].map((id) => ({
    ...message,
    dedup: { ...message.dedup, source_message_id: id },
    text: long,
  }));
  agent.skills = ['a', 'b', 'c'].map((name) => ({ name, description: '', instructions: long }));
  // The chat and the skills hold 18 million characters each and pass. The two refusals below come
  // from a single memory text of 18 million and a single skill of 12 million, so the total over
  // several skills is not what counts.
  expect(await preview(document)).toMatchObject({ status: 200 });
  const soul = long.repeat(3);
  expect(await preview({ ...document, agents: [{ ...agent, soul }] })).toMatchObject({
    ...{ status: 413, body: { code: 'too_large', field: 'memory' } },
  });
  const skills = [{ name: 'a', description: '', instructions: long.repeat(2) }];
  expect(await preview({ ...document, agents: [{ ...agent, skills }] })).toMatchObject({
    ...{ status: 413, body: { code: 'too_large', field: 'skills' } },
  });
});

it('returns the documents of a project for review, unless the page has kept them', async () => {
  const document = await convertClaudeExport([chat('c1', 'Apples', garden)]);
  const review = async (prefer: string) => {
    const path = '/api/tolva-migration/preview';
    const { body } = await engine.call<MigrationDocument>('POST', path, { document }, { prefer });
    return body.agents.map(({ skills, archive_threads }) => [
      skills.map(({ instructions }) => instructions),
      archive_threads.length,
    ]);
  };
  // Each pair is the skills of an agent and its number of chats. The chat has no project, so it
  // belongs to the main assistant, and Garden has just its document.
  expect(await review('return=representation')).toEqual([
    [[], 1],
    [['Cut in winter.'], 0],
  ]);
  expect(await review('return=minimal')).toEqual([
    [[], 0],
    [['Cut in winter.'], 0],
  ]);
  expect(await review('return=minimal, omit=skills')).toEqual([
    [[], 0],
    [[], 0],
  ]);
});

it('stores none of the secrets that an imported document contains', async () => {
  const document = await convertClaudeExport([chat('c4', 'Keys', garden)]);
  const documentWithSecrets = structuredClone(document) as MigrationDocument;
  const [agent] = documentWithSecrets.agents;
  const [thread] = agent?.archive_threads ?? [];
  if (!agent || !thread) throw new Error('Nothing to plant in.');
  thread.source_thread_id = 'planted';
  agent.source_agent_id = 'planted';
  agent.soul = plantedSecrets.map(({ text }) => text).join('\n');
  agent.skills = [{ name: 'keys', description: agent.soul, instructions: agent.soul }];
  // The right side is worked out before the assignment, so `thread.messages[0]` is still the
  // original message and serves as the template. Different source ids keep the messages from being
  // taken for repetitions of one another.
  thread.messages = plantedSecrets.map(({ text }, index) => ({
    ...(thread.messages[0] as (typeof thread.messages)[0]),
    at: index,
    text: `Here it is: ${text}`,
    dedup: {
      ...(thread.messages[0] as (typeof thread.messages)[0]).dedup,
      source_message_id: `${index}`,
    },
  }));
  const { body } = await importDocument(documentWithSecrets);
  expect(body.archive.added).toBe(plantedSecrets.length);
  // Moves what is still in the write-ahead log into the database file, so that the files on disk
  // are complete when they are read below.
  engine.engine.db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  const files = readdirSync(engine.folder, { recursive: true, encoding: 'utf8' });
  // Latin-1 turns each byte into one character, so binary database files can be searched for plain
  // text without decoding errors.
  const stored = files
    .filter((name) => /\.(db|db-wal|jsonl?|log)$/.test(name))
    .map((name) => readFileSync(join(engine.folder, name), 'latin1'))
    .join('\n');
  // Proves that the right files were read. Without this, an empty or wrong selection of files
  // would also contain no secrets and the next check would pass.
  expect(stored).toContain('Here it is');
  expect(plantedSecrets.filter(({ secret }) => stored.includes(secret))).toEqual([]);
});

// The last two bodies are strings because they are not valid JSON. Their damage comes after the
// agent has begun, so an import that created bots while still reading could leave one behind.
it.each([
  ['a document in another format', { document: { format: 'other' } }],
  [
    'a document with a damaged chat',
    '{"document":{"format":"tolva.migration/v1","agents":[{"name":"A","archive_threads":[{x}]}]}}',
  ],
  ['a truncated document', '{"document":{"format":"tolva.migration/v1","agents":[{"na'],
])('creates nothing from %s', async (_, body) => {
  const before = await countBots();
  const answer = await engine.fetch(`/api/tolva-migration/import`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: typeof body === 'string' ? body : JSON.stringify(body),
  });
  expect(answer.status).toBe(400);
  expect(await countBots()).toBe(before);
});

it('importing a backup of existing bots adds copies with skills and routines switched off', async () => {
  const { id } = await engine.mainBot();
  await engine.call('POST', `/api/bots/${id}/skills`, {
    name: 'tea',
    text: 'Steep for three minutes.',
  });
  const schedule = { type: 'daily', time: '08:30' };
  await engine.call('POST', '/api/routines', {
    ...{ botId: id, name: 'Morning', prompt: 'Say hello', schedule, enabled: true },
  });
  const { body: backup } = await engine.call('POST', '/api/teams/export', {
    format: 'backup',
    name: 'Mine',
  });
  const before = await countBots();
  const { status, body } = await engine.call<{
    bots: { id: string }[];
    routines: { name: string }[];
    offeredSkills: string[];
  }>('POST', '/api/teams/import?mode=add', backup);
  expect(status).toBe(201);
  // The backup holds all bots of the shared engine, including those from earlier tests, so adding
  // it doubles their number.
  expect(await countBots()).toBe(2 * before);
  expect(body.routines.map(({ name }) => name)).toContain('Morning');
  const { body: skills } = await engine.call('GET', `/api/bots/${body.bots[0]?.id}/skills`);
  expect(skills.skills).toMatchObject([{ name: 'tea', enabled: false }]);
  const { body: list } = await engine.call<{ routines: { botId: string; enabled: boolean }[] }>(
    'GET',
    '/api/routines',
  );
  // The original routine “Morning” stays enabled, so the check is limited to routines of the bots
  // that were just added.
  const added = new Set(body.bots.map((bot) => bot.id));
  expect(list.routines.filter(({ botId }) => added.has(botId)).some(({ enabled }) => enabled)).toBe(
    false,
  );
});

it('keeps the schedules of a team file that the import window reads', async () => {
  const { id: botId } = await engine.mainBot();
  const schedules = [
    { type: 'daily', time: '07:15' },
    { type: 'weekly', weekdays: [2, 4], time: '18:00' },
    { type: 'interval', everyMinutes: 45, anchorAt: 5 },
    { type: 'cron', expression: '0 6 * * 1', timeZone: 'Asia/Tokyo' },
  ];
  for (const [index, schedule] of schedules.entries()) {
    const routine = { botId, name: `Scheduled ${index}`, prompt: 'Look', schedule, enabled: true };
    await engine.call('POST', '/api/routines', routine);
  }
  const { body: file } = await engine.call('POST', '/api/teams/export', {
    format: 'backup',
    name: 'Mine',
  });
  // Sends the file through the migration document instead of the team import used in the test
  // above, so the schedules must survive that conversion too.
  const { bots } = (await importDocument(packageToMigration(file, 'custom_other'))).body;
  const { body: list } = await engine.call<{
    routines: { botId: string; name: string; schedule: object; enabled: boolean }[];
  }>('GET', '/api/routines');
  // The originals have the same names, so the bots of the answer decide which routines are the
  // copies. Sorting by “Scheduled 0” to “Scheduled 3” restores the order of `schedules`.
  const imported = list.routines
    .filter((one) => one.name.startsWith('Scheduled') && bots.some(({ id }) => id === one.botId))
    .sort((one, other) => one.name.localeCompare(other.name));
  expect(imported).toMatchObject(schedules.map((schedule) => ({ schedule, enabled: false })));
});

it('suggests no memory again that a bot has received, whatever device imports it', async () => {
  const convert = (memory: string) => convertClaudeExport([], memory);
  const review = async (document: object) => {
    const { body } = await engine.call<MigrationDocument>('POST', '/api/tolva-migration/preview', {
      document,
    });
    const [main] = body.agents;
    return main?.passport.cards.map(({ body, enabled }) => `${body} ${enabled ? 'on' : 'off'}`);
  };
  const first = await convert('- Sings bass.\n- Has a boat.\n- Hates fog.');
  first.source.source_account = 'acct_boat';
  expect(await review(first)).toEqual(['Sings bass. on', 'Has a boat. on', 'Hates fog. on']);
  const refused = first.agents[0]?.passport.cards[2]?.id;
  // Imports two of the three memories and refuses “Hates fog.”.
  await importDocument(first, { disabled_card_ids: [refused] });
  const next = await convert('- Sings bass.\n- Has a boat.\n- Hates fog.\n- Likes rain.');
  next.source.source_account = 'acct_boat';
  // Memories the bot has received come back switched off. The refused one is offered again like a
  // new one, because the bot never got it. The document itself says nothing about the earlier
  // import, so the engine must know this.
  expect(await review(next)).toEqual([
    'Sings bass. off',
    'Has a boat. off',
    'Hates fog. on',
    'Likes rain. on',
  ]);
});

it('asks for the file of an interrupted import, which then completes it', async () => {
  let tolva = await TestEngine.start();
  // 60 chats with 100 messages each make 6000, enough work for a restart to fall into the middle
  // of it.
  const chats = Array.from({ length: 60 }, (_, index) =>
    chat(
      `i${index}`,
      `Chat ${index}`,
      Array.from({ length: 100 }, (_, at) => ({ id: `i${index}-${at}`, text: `Line ${at}` })),
    ),
  );
  const document = await convertClaudeExport(chats);
  // The helpers read `tolva` at the time of the call, so they use the new engine after each
  // restart.
  const count = () =>
    tolva.engine.db.first<{ count: number }>(
      "SELECT COUNT(*) AS count FROM messages WHERE record ->> '$.text' LIKE 'Line %'",
    )?.count ?? 0;
  // Reports carry their cause, which begins with “import:” followed by the platform and the start
  // time.
  const readReports = () =>
    tolva.engine.db.all<{ text: string }>(
      "SELECT record ->> '$.text' AS text FROM messages WHERE record ->> '$.incident' LIKE 'import:%'",
    );
  const importAll = () => tolva.call<Answer>('POST', '/api/tolva-migration/import', { document });
  // Not awaited, since the restart must happen while it runs. The restart can break the
  // connection, and without the catch that would fail the test as an unhandled rejection.
  const interrupted = importAll().catch(() => {});
  await expect.poll(count, { interval: 1 }).toBeGreaterThan(0);
  tolva = await tolva.restart();
  await interrupted;
  // Confirms that the import was really cut off. If it had finished in time, there would be
  // nothing to report.
  expect(count()).toBeLessThan(6000);
  expect(readReports()).toMatchObject([{ text: expect.stringContaining('import from Claude') }]);
  const countProblems = async () => {
    const { id } = await tolva.mainBot();
    const { body } = await tolva.call('GET', `/api/bots/${id}/threads?q=Problems to look at`);
    return body.total;
  };
  expect(await countProblems()).toBe(1);
  expect((await importAll()).body.archive.total_in_archive).toBe(6000);
  // Completing the import removes the report and its entry under the problems. The restart after
  // this shows that the import no longer counts as incomplete, or the report would be back.
  expect([readReports(), await countProblems()]).toEqual([[], 0]);
  tolva = await tolva.restart();
  expect(readReports()).toEqual([]);
  await tolva.remove();
});

it('completes a bot whose skills and routines an interrupted import has begun to add', async () => {
  let tolva = await TestEngine.start();
  const schedule = { type: 'cron', expression: '0 9 * * *' };
  // The large number of skills keeps the import busy long enough to be stopped between two of
  // them. The first 500 names are used for routines as well.
  const names = Array.from({ length: 4000 }, (_, index) => `part-${index}`);
  const team = {
    format: 'openkova.package/v2',
    agents: [{ key: 'cook', name: 'Cook', skills: names }],
    skills: names.map((name) => ({ name, instructions: 'Do it.' })),
    routines: names.slice(0, 500).map((name) => ({ agent: 'cook', name, prompt: 'Tea', schedule })),
  };
  const document = packageToMigration(team, 'custom_other');
  const importAll = () => tolva.call<Answer>('POST', '/api/tolva-migration/import', { document });
  const count = (sql: string) =>
    tolva.engine.db.first<{ count: number }>(`SELECT COUNT(*) AS count FROM ${sql}`)?.count ?? 0;
  const countSkills = () => count("skills WHERE name LIKE 'part-%'");
  const interrupted = importAll().catch(() => {});
  await expect.poll(countSkills, { interval: 1 }).toBeGreaterThan(0);
  tolva = await tolva.restart();
  await interrupted;
  expect(countSkills()).toBeLessThan(4000);
  await tolva.call('POST', '/api/tolva-migration/sync', { document });
  expect((await importAll()).status).toBe(200);
  // The exact totals show both that the missing parts were added and that those stored before the
  // restart were not added twice.
  expect([countSkills(), count('routines')]).toEqual([4000, 500]);
  expect(count("bots WHERE record ->> '$.name' = 'Cook'")).toBe(1);
  await tolva.remove();
});

it('counts the routines of a team file that cannot run', async () => {
  const routine = { agent: 'cook', name: 'Tea', prompt: 'Brew tea' };
  const interval = { type: 'interval', anchorAt: 5 };
  const team = {
    format: 'openkova.package/v2',
    agents: [{ key: 'cook', name: 'Cook' }],
    routines: [
      { ...routine, schedule: { ...interval, everyMinutes: 30 } },
      { ...routine, name: 'Endless', schedule: { ...interval, everyMinutes: 1e-9 } },
      { ...routine, name: 'Backwards', schedule: { ...interval, everyMinutes: -5 } },
      { ...routine, name: 'Never', schedule: { type: 'once', at: 9e15 } },
      { ...routine, name: 'Nobody', agent: 'waiter', schedule: { type: 'daily', time: '09:00' } },
    ],
  };
  const { status, body } = await engine.call('POST', '/api/teams/import?mode=add', team);
  expect([status, body]).toMatchObject([
    201,
    {
      routines: [{ name: 'Tea' }],
      skipped: ['Endless', 'Backwards', 'Never', 'Nobody'].map((name) => ({ name })),
    },
  ]);
});

it('saves the links between imported bots in the team memory, only once', async () => {
  const { bots } = (await importDocument(await convertClaudeExport([chat('c7', 'Leeks', garden)])))
    .body;
  const ids = ['claude-main', 'p1'];
  // Agents are named by their ids in the old system. The bots from the import's answer are sent
  // along, so that these ids can be matched to the bots they became.
  const team_graph = {
    folders: [],
    rooms: [{ name: 'Orchard', member_source_agent_ids: ids, default_responder_source_id: 'p1' }],
    delegations: [{ from_source_agent_id: ids[0], to_source_agent_id: ids[1], label: 'pruning' }],
    unresolved_links: [],
  };
  const save = () =>
    engine.call('POST', '/api/tolva-migration/team-graph', { team_graph, bots, choices: {} });
  // One delegation and one room make two entries. Saving the same graph again adds none.
  expect((await save()).body).toEqual({ ok: true, saved: 2 });
  expect((await save()).body).toEqual({ ok: true, saved: 0 });
  const { entries } = (await engine.call<{ entries: object[] }>('GET', '/api/team-memory')).body;
  expect(entries).toMatchObject([
    { name: 'Claude → Garden', detail: 'Claude hands work to Garden. pruning' },
    { name: 'Orchard', detail: 'Work together: Claude, Garden. Answers first: Garden.' },
  ]);
});

it('simulates the cloud only in tests, and accepts each transfer once', async () => {
  const { account_id } = (await engine.call('GET', '/api/tolva-migration/cloud-target')).body;
  const { agents } = await convertClaudeExport([chat('c8', 'Plums', garden)]);
  const parcel = { manifest: { target_account_id: account_id }, migration: { agents } };
  const send = (key: string) =>
    engine.call('POST', '/api/tolva-migration/cloud-transfer', parcel, { 'idempotency-key': key });
  // The key identifies the request and the ids identify the messages. Repeating “one” is answered
  // as a duplicate request, while the new key “two” is processed and finds both messages already
  // there.
  expect((await send('one')).body).toEqual({ added: 2, unchanged: 0 });
  expect((await send('one')).body).toMatchObject({ added: 0, duplicate_request: true });
  expect((await send('two')).body).toEqual({ added: 0, unchanged: 2 });
  // Outside of test mode the route must not exist, which needs an engine started with other
  // settings than the shared one.
  const real = await TestEngine.start({ isTest: false });
  expect((await real.call('GET', '/api/tolva-migration/cloud-target')).status).toBe(404);
  await real.remove();
});
