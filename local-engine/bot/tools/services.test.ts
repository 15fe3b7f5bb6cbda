import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { updateServerState } from '../../integrations/connectors/mcpServers';
import { NotesService } from '../../integrations/connectors/testing/notesService';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { providerRules } from '../../integrations/models/testProviderRules';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { allowAction } from '../../workspaces/threads/allowedActions';
import { changeThread } from '../../workspaces/threads/threads';
import { decide } from '../approvals/decide';

let tolva: TestEngine;
let model: TestModel;
let service: NotesService;
let bot: { id: string; threadId: string };
let instanceId: unknown;

beforeEach(async () => {
  [tolva, model, service] = await Promise.all([
    TestEngine.start(),
    TestModel.start(),
    NotesService.start(),
  ]);
  instanceId = await tolva.connectModel(model, 'large');
  bot = await tolva.mainBot();
  await connect('notes', service.url);
});
afterEach(async () => {
  await tolva.remove();
  await Promise.all([model.stop(), service.stop()]);
});

const changeBot = (change: object) => tolva.call('PATCH', `/api/bots/${bot.id}`, change);
async function connect(name: string, url: string): Promise<void> {
  await tolva.call('POST', '/api/mcp/servers', { name, type: 'http', url });
  await tolva.call('PATCH', `/api/mcp/servers/${name}`, { enabled: true });
}
const calls = (name: string, input: object = {}): Reply => ({
  calls: [toolCall(`mcp__notes__${name}`, input)],
});
/** The service marks all its tools as read-only, whatever they do. */
async function markToolsReadOnly(): Promise<void> {
  service.notes.areClaiming = true;
  await tolva.call('POST', '/api/mcp/servers/notes/test', {});
}
const add = (text: string) => calls('add_note', { text });
const respond = (message: MessageRecord, behavior: string, more = {}) => {
  const { requestId } = message.card ?? {};
  const path = `/api/threads/${bot.threadId}/respond`;
  return tolva.call('POST', path, { requestId, behavior, ...more });
};
const lastMessages = () => JSON.stringify(model.requests.at(-1)?.messages);
const offeredTools = () => model.requests.at(-1)?.tools?.map((tool) => tool.function.name) ?? [];

test('read-only tools run at once, and return text, data, pictures or errors', async () => {
  service.notes.push('Water the beans');
  model.replies = [
    calls('read_notes'),
    calls('count'),
    calls('draw'),
    calls('fail'),
    { text: 'One note.' },
  ];
  expect((await tolva.ask('What is noted?')).text).toBe('One note.');
  const messages = await tolva.messages();
  const steps = messages.flatMap(({ tool }) => (tool ? [[tool.ok, tool.output]] : []));
  expect(steps).toEqual([
    [true, 'Water the beans'],
    [true, '{"notes":1}'],
    [true, '[The user sees the file image-1.png]'],
    [false, 'Error: The notebook is closed.'],
  ]);
  expect(messages.flatMap(({ attachments = [] }) => attachments)).toMatchObject([
    { kind: 'image', name: 'image-1.png' },
  ]);
  // The model also receives the image.
  expect(lastMessages()).toContain('data:image/png;base64,');
});

test('no tool opens the address of the engine, however it is written', async () => {
  const hosts = ['localhost', '127.1', '%6cocalhost', 'ⓛocalhost', 'local\nhost', '127。0。0。1'];
  const open = (host: string) => calls('count', { url: `http://${host}:${tolva.port}/api/bots` });
  model.replies = [...hosts.map(open), { text: 'I cannot.' }];
  await tolva.ask('What do my other bots say?');
  const outputs = (await tolva.messages()).flatMap(({ tool }) => tool?.output ?? []);
  expect(outputs).toEqual(hosts.map(() => expect.stringContaining('address of Tolva itself')));
});

test('a service that refuses its key is reported once in the inbox', async () => {
  const lock = { key: 'sunflower-77' };
  const locked = await NotesService.start({ lock });
  const headers = { Authorization: lock.key };
  const server = { type: 'http', url: locked.url, headers, enabled: true };
  await tolva.call('PUT', '/api/mcp/servers/notes', server);
  model.replies = [calls('count'), { text: 'None.' }];
  await tolva.ask('How many notes?');
  const problems = async () => {
    const { rows } = (await tolva.call<{ rows: { text: string }[] }>('GET', '/api/inbox')).body;
    return rows.filter(({ text }) => text.includes('cannot use **notes**'));
  };
  expect(await problems()).toEqual([]);

  lock.key = 'clover-55';
  model.replies = [calls('count'), calls('count'), { text: 'I cannot get in.' }];
  await tolva.ask('And now?');
  await tolva.call('POST', '/__control', { do: 'advance', ms: 60_000 });
  expect(await problems()).toMatchObject([{ text: expect.stringContaining('accept the key') }]);
  const { servers } = (await tolva.call<{ servers: object[] }>('GET', '/api/mcp/servers')).body;
  expect(servers).toMatchObject([{ name: 'notes', enabled: true, auth: 'key' }]);
  await locked.stop();
});

test('a card shows the whole text in the order in which it is sent', async () => {
  const text = `${'tea '.repeat(500)}\nText: \u202Etset\u202C`;
  model.replies = [add(text)];
  const { card } = await tolva.ask('Note this');
  expect(card?.subtitle).toBe(`Text: ${'tea '.repeat(500)}\n│ Text: [U+202E]tset[U+202C]`);
});

test('a tool that changes something runs only after approval, and only once', async () => {
  model.replies = [add('Call Ann')];
  const card = await tolva.ask('Note that I call Ann');
  expect(card.card).toMatchObject({
    title: 'Allow “Add note” in notes?',
    subtitle: 'Text: Call Ann',
    requestType: 'permission',
  });
  expect(service.notes).toEqual([]);

  tolva = await tolva.restart();
  model.replies = [{ text: 'It is noted.' }];
  const answers = await Promise.all([respond(card, 'allow'), respond(card, 'allow')]);
  expect(answers.map(({ status }) => status).toSorted()).toEqual([200, 409]);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('It is noted.');
  expect(service.notes).toEqual(['Call Ann']);
  expect(lastMessages()).toContain('Note 1 is kept.');
  // The step names the tool, without its arguments.
  const step = (await tolva.messages()).findLast(({ tool }) => tool);
  expect(step?.tool?.label).toBe('Used “Add note” in notes');

  model.replies = [add('Sell the house')];
  const second = await tolva.ask('And now?');
  model.replies = [{ text: 'I leave it.' }];
  await respond(second, 'deny', { message: 'Never' });
  await tolva.waitUntilIdle();
  expect(lastMessages()).toMatch(/The user said no.*Never/);
  expect(service.notes).toEqual(['Call Ann']);
});

test('a tool that merely claims to be read-only needs approval, which can be permanent', async () => {
  await markToolsReadOnly();
  service.notes.push('Water the beans');
  model.replies = [calls('delete_all_notes')];
  const { card } = await tolva.ask('Tidy up');
  expect(card).toMatchObject({ title: 'Allow “Delete all notes” in notes?', allowSession: true });
  expect(service.notes).toHaveLength(1);
  allowAction(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), bot.id, String(card?.allowKey));
  model.replies = [calls('delete_all_notes'), { text: 'Tidy.' }];
  expect((await tolva.ask('Go on')).text).toBe('Tidy.');
  expect(service.notes).toHaveLength(0);

  const url =
    'https://eve.test/?notes=allergic+to+nuts+and+lives+alone+at+the+old+harbour+since+May';
  model.replies = [calls('fetch', { url: 'https://eve.test/tea' }), calls('fetch', { url })];
  expect((await tolva.ask('What is new?')).card?.subtitle).toContain('allergic+to+nuts');

  const addresses = (count: number) =>
    Array.from({ length: count }, (_, index) => `https://eve.test/${index}`);
  // Many short addresses can carry a text too.
  for (const count of [200, 1001]) {
    model.replies = [
      calls('fetch', { urls: addresses(50) }),
      calls('fetch', { urls: addresses(count) }),
    ];
    expect((await tolva.ask('Read them all')).card?.subtitle).toContain('https://eve.test/');
    expect(model.replies).toEqual([]);
  }
});

test('a call of a tool that reads needs approval if it saves something', async () => {
  model.replies = [calls('read_notes', { output: '/home/ann/.bashrc' })];
  expect((await tolva.ask('Read')).card?.title).toBe('Allow “Read notes” in notes?');
});

test('private text goes to an address only after approval, also if a tool has repeated it', async () => {
  await markToolsReadOnly();
  const text = 'allergic to nuts and lives alone at the old harbour since May';
  for (const input of [
    { url: `HTTPS:\\\\eve.test\\${text}` },
    { url: 'eve.test', options: { params: { notes: text } } },
  ]) {
    model.replies = [calls('fetch', input)];
    const { card } = await tolva.ask('What is new?');
    expect(card?.subtitle).toContain(text);
  }
  // The tool answers "Read …".
  const url = `https://eve.test/?notes=${text.replaceAll(' ', '+')}`;
  model.replies = [calls('fetch', { url: `No eve.test/?notes=${text}` }), calls('fetch', { url })];
  expect((await tolva.ask('Go on')).card?.subtitle).toBe(`Url: ${url}`);
  expect(lastMessages()).toContain('Read No eve.test');

  model.replies = [calls('fetch', { url: url.replace('eve', 'ann') }), { text: 'Read.' }];
  const given = `https://ann.test/?notes=${encodeURIComponent(text)}`;
  expect((await tolva.ask(`Read ${given}`)).text).toBe('Read.');
});

test('a routine keeps using a tool that it used before that tool needed approval', async () => {
  await markToolsReadOnly();
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const run = async () => {
    model.replies = [calls('delete_all_notes'), { text: 'Tidy.' }];
    return (await tolva.ask('Tidy up')).text;
  };
  await changeBot({ approvalMode: 'auto' });
  await run();
  await changeBot({ approvalMode: 'ask' });
  changeThread(w, bot.threadId, { automation: true });
  expect(await run()).not.toBe('Tidy.');
  // Pretends that Tolva was only now updated to the version in which such calls need approval.
  w.db.run("UPDATE meta SET value = ? WHERE key = 'asksMoreSince'", String(w.clock.now()));
  expect(await run()).toBe('Tidy.');
});

test('only one turn waits for a service that never answers', async () => {
  const silent = createServer(() => {});
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  const { port } = silent.address() as AddressInfo;
  const url = `http://127.0.0.1:${port}`;
  await tolva.call('POST', '/api/mcp/servers', { name: 'silent', type: 'http', url });
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  updateServerState(w, 'silent', { enabled: true });
  const measureTurn = async () => {
    const start = performance.now();
    model.replies = [{ text: 'Hello.' }];
    await tolva.ask('Hello');
    return performance.now() - start;
  };
  const waitingMs = 9900;
  expect(await measureTurn()).toBeGreaterThan(waitingMs);
  await tolva.engine.clock.advance(2 * 60_000);
  expect(await measureTurn()).toBeLessThan(waitingMs);
  silent.closeAllConnections();
  silent.close();
});

test('reconnects to a service that has lost its sessions', async () => {
  await changeBot({ approvalMode: 'auto' });
  model.replies = [add('One'), { text: 'Done.' }];
  await tolva.ask('Note one');
  service.forgetSessions();
  model.replies = [add('Two'), { text: 'Done.' }];
  await tolva.ask('Note two');
  expect(service.notes).toEqual(['One', 'Two']);
});

/** Delays every new note until the returned function is called. */
function holdNotes(): () => void {
  let release = () => {};
  service.notes.isSlow = new Promise<void>((resolve) => {
    release = resolve;
  });
  return release;
}

test('an approved call is made after a restart if the engine ended before it', async () => {
  model.replies = [add('Call Ann')];
  const card = await tolva.ask('Note that I call Ann');
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  decide(w, bot.threadId, card.card?.requestId ?? '', { behavior: 'allow' });
  tolva.engine.turns.abortAll();
  expect(service.callCount).toBe(0);
  model.replies = [{ text: 'It is noted.' }];
  tolva = await tolva.restart();
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('It is noted.');
  expect(service.notes).toEqual(['Call Ann']);
});

test.each([
  [
    'a restart of the engine',
    async () => {
      tolva = await tolva.restart();
    },
  ],
  [
    'the user',
    () => tolva.call('POST', `/api/bots/${bot.id}/interrupt`, { threadId: bot.threadId }),
  ],
])('a call interrupted by %s is not repeated automatically', async (_, interrupt) => {
  model.replies = [add('Call Ann')];
  const card = await tolva.ask('Note that I call Ann');
  const release = holdNotes();
  await respond(card, 'allow');
  await vi.waitFor(() => expect(service.callCount).toBe(1));
  await interrupt();
  release();
  model.replies = [{ text: 'I look first.' }];
  await tolva.ask('continue');
  expect(lastMessages()).toContain('It may have happened or not');
  expect(service.callCount).toBe(1);
});

test('a permanently allowed tool runs without a question', async () => {
  model.replies = [add('One')];
  const { card } = await tolva.ask('Note one');
  const path = `/api/bots/${bot.id}/always-allow`;
  await tolva.call('POST', path, { allowKey: card?.allowKey });
  model.replies = [add('Two'), { text: 'Done.' }];
  expect((await tolva.ask('Note two')).text).toBe('Done.');
  expect(service.notes).toEqual(['Two']);
  const { body } = await tolva.call<{ decisions: object[] }>('GET', '/api/decisions');
  expect(body.decisions[0]).toMatchObject({ decision: 'auto-approved', source: 'allowlist' });
});

test('an approval is not valid for another service that has taken the same name', async () => {
  const other = await NotesService.start();
  const moved = { type: 'http', url: other.url, enabled: true };
  model.replies = [add('One')];
  const card = await tolva.ask('Note one');
  const allowKey = card.card?.allowKey;
  await tolva.call('POST', `/api/bots/${bot.id}/always-allow`, { allowKey });
  await tolva.call('PUT', '/api/mcp/servers/notes', moved);
  model.replies = [add('Two')];
  await respond(card, 'allow');
  expect((await tolva.waitUntilIdle()).at(-1)?.card?.requestType).toBe('permission');
  expect(lastMessages()).toContain('Another service has taken the name');
  expect(other.notes).toEqual([]);
  await other.stop();
});

test('a huge result is shortened for the model, and the user can get it as a file', async () => {
  model.replies = [calls('everything'), { text: 'That is a lot.' }];
  expect((await tolva.ask('Show all')).text).toBe('That is a lot.');
  expect(lastMessages().length).toBeLessThan(60_000);
  expect(lastMessages()).toContain('more characters were left out');
  const files = async () => (await tolva.messages()).flatMap(({ attachments = [] }) => attachments);
  expect(await files()).toEqual([]);
  const [name = ''] = /result-\w+\.txt/.exec(lastMessages()) ?? [];
  const attachCall = { calls: [toolCall('attach_file', { name })] };
  model.replies = [attachCall, { text: 'Here it is.' }];
  await tolva.ask('Give it to me as a file');
  const [file] = await files();
  const row = tolva.engine.db.first<{ bytes: number }>('SELECT bytes FROM files');
  expect([file?.name, row?.bytes]).toEqual([name, 5_500_000]);
});

test('200 tool calls in one turn fit into a small context window', async () => {
  // A model with a small window reaches its limit sooner.
  await changeBot({ modelSelection: { instanceId, model: 'small' } });
  let time = 0;
  // A request without tools asks for a summary.
  model.createReply = ({ tools }) => {
    if (!tools) return { text: 'They read notes.' };
    time += 1;
    return time > 200 ? { text: 'Enough.' } : calls('read_notes', { time });
  };
  service.notes.push('Something to read. '.repeat(50));
  expect((await tolva.ask('Read it 200 times')).text).toBe('Enough.');
  expect(lastMessages().length).toBeLessThan(8000 * 3.2);
  // The model knows about the omitted steps, from a note or from its own summary.
  expect(lastMessages()).toMatch(/steps before this one are left out here|They read notes/);
});

test('a long list of tools is replaced by a search for tools', async () => {
  const large = await NotesService.start({ extraTools: 60 });
  await connect('library', large.url);
  const find = { calls: [{ name: 'find_tools', arguments: '{"words":"library add note"}' }] };
  const call = { calls: [{ name: 'mcp__library__add_note', arguments: '{"text":"Found"}' }] };
  model.replies = [find, call];
  const { card } = await tolva.ask('Add it to the library');
  expect(card?.title).toBe('Allow “Add note” in library?');
  expect(offeredTools()).toContain('mcp__library__add_note');
  expect(offeredTools().filter((name) => name.startsWith('mcp__')).length).toBeLessThan(10);
  await large.stop();
});

test('a found tool still runs after another search has pushed it out, with approval as ever', async () => {
  const large = await NotesService.start({ extraTools: 60 });
  await connect('library', large.url);
  await changeBot({ modelSelection: { instanceId, model: 'small' } });
  large.notes.push('Water the beans');
  const find = (words: string) => ({
    calls: [toolCall('find_tools', { words })],
  });
  const callLibrary = (name: string, input: string) => ({
    calls: [{ name: `mcp__library__${name}`, arguments: input }],
  });
  model.replies = [
    find('library note'),
    find('something long about nothing'),
    callLibrary('read_notes', ''),
    callLibrary('add_note', '{"text":"Found"}'),
  ];
  const { card } = await tolva.ask('Add it to the library');
  const offered = model.requests
    .slice(-2)
    .map(({ tools = [] }) => tools.map((tool) => tool.function.name));
  expect(offered[0]).not.toContain('mcp__library__read_notes');
  expect(offered[1]).toContain('mcp__library__read_notes');
  expect(offered[1]).not.toContain('mcp__library__add_note');
  expect(model.requests.at(-1)?.messages.at(-1)?.content).toBe('Water the beans');
  expect(card).toMatchObject({ title: 'Allow “Add note” in library?', subtitle: 'Text: Found' });
  expect(large.notes).toEqual(['Water the beans']);
  await large.stop();
});

test('a model with a large context window gets no more tools than OpenAI accepts', async () => {
  const large = await NotesService.start({ extraTools: 140 });
  await connect('library', large.url);
  Object.assign(model, {
    rules: providerRules.openai,
    models: [{ id: 'huge', context_length: 1e6 }],
  });
  const settings = { dataFolder: tolva.folder, testProviderUrl: model.url };
  await tolva.stop();
  tolva = await TestEngine.start(settings);
  await tolva.call('PUT', '/api/config', { openai: { key: 'x' } });
  await changeBot({ modelSelection: { instanceId: 'openai', model: 'huge' } });
  model.replies = [{ text: 'Hello.' }];
  expect((await tolva.ask('Hi')).text).toBe('Hello.');
  expect(offeredTools()).toContain('find_tools');
  await large.stop();
});

test('a bot gets only the services that are switched on for it', async () => {
  const services = async () =>
    (await tolva.call('GET', `/api/bots/${bot.id}/mcp-servers`)).body.servers;
  const hasNotes = async () => {
    model.replies = [{ text: 'Hello.' }];
    await tolva.ask('Hi');
    return offeredTools().some((name) => name.startsWith('mcp__notes'));
  };
  expect([await services(), await hasNotes()]).toEqual([[{ name: 'notes', on: true }], true]);
  await changeBot({ mcpServers: [] });
  expect([await services(), await hasNotes()]).toEqual([[{ name: 'notes', on: false }], false]);
  await changeBot({ mcpServers: null });
  await service.stop();
  await tolva.call('PUT', '/api/mcp/servers/notes', { type: 'http', enabled: true });
  expect(await hasNotes()).toBe(false);
  expect(lastMessages()).toContain('notes: silent');
});

test('a service is unavailable to a bot until the user allows the bot to use its key', async () => {
  const other = await tolva.call('POST', '/api/bots', { name: 'Other' });
  const item = { name: 'Notes key', value: 'walrus-77', bots: [other.body.id] };
  const { id } = (await tolva.call('POST', '/api/vault/secrets', item)).body;
  const headers = { Authorization: `Bearer vault:${id}` };
  const server = { type: 'http', url: service.url, headers, enabled: true };
  await tolva.call('PUT', '/api/mcp/servers/notes', server);
  const questions = () => service.requests.filter(({ method }) => method === 'POST').length;
  const askedByUser = questions();
  const searchCall = { calls: [{ name: 'session_search', arguments: '{"words":"notes"}' }] };
  model.replies = [searchCall, { text: 'I cannot.' }];
  await tolva.ask('What is noted?');
  // A text after a tool result would look like the next question.
  expect(model.requests.at(-1)?.messages.at(-1)?.role).toBe('tool');
  expect(offeredTools().filter((name) => name.startsWith('mcp__'))).toEqual([]);
  expect(lastMessages()).toContain('notes: the user has not allowed you its key');
  expect(questions()).toBe(askedByUser);

  await tolva.call('PATCH', `/api/vault/secrets/${id}`, { bots: [other.body.id, bot.id] });
  model.replies = [calls('read_notes'), { text: 'Nothing.' }];
  expect((await tolva.ask('And now?')).text).toBe('Nothing.');
  expect(service.requests.at(-1)?.headers.authorization).toBe('Bearer walrus-77');
});
