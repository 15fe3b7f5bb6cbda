/*
 * Holds whole conversations with a test server that takes the part of different providers, and
 * checks that the engine's requests suit each of them. `connect` gives the server the rules and
 * the model list of one provider and makes the bot use it, so it comes before the first message.
 * `ask` and `decide` then queue the model's replies and drive one turn each. The requests gather
 * in `model.requests`, where the tests compare them, and each test ends by expecting
 * `model.faults` to be empty.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NotesService } from '../../integrations/connectors/testing/notesService';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { providerRules, type RuledProvider } from '../../integrations/models/testProviderRules';
import { TestEngine } from '../../testEngine';
import { createTestPng } from '../../workspaces/files/testImage';

/**
 * The engine is given this address as the provider's own, and `connect` diverts the requests to
 * the test server.
 */
const GEMINI = 'https://generativelanguage.googleapis.com';

/** The settings of each provider, and its list of models. */
const endpoints: Record<
  RuledProvider,
  { group?: string; instanceId?: string; url?: string; models: object[] }
> = {
  openai: { group: 'openai', instanceId: 'openai', models: [{ id: 'gpt-6.1-sol' }] },
  anthropic: { group: 'anthropic', instanceId: 'claudeApi', models: [{ id: 'claude-sonnet-6' }] },
  google: { url: `${GEMINI}/v1beta/openai`, models: [{ name: 'models/gemini-4-argon' }] },
  mistral: { group: 'mistral', instanceId: 'mistral', models: [{ id: 'mistral-medium-latest' }] },
  deepseek: { group: 'deepseek', instanceId: 'deepseek', models: [{ id: 'deepseek-v4-pro' }] },
  local: { models: [{ id: 'small', context_length: 16_000 }] },
  plain: { models: [{ id: 'large', context_length: 64_000 }] },
};

let tolva: TestEngine;
let model: TestModel;
let notes: NotesService;
let botId: string;
let threadId: string;

beforeEach(async () => {
  [model, notes] = await Promise.all([TestModel.start(), NotesService.start({ extraTools: 3 })]);
  tolva = await TestEngine.start({ testProviderUrl: model.url });
  const main = await tolva.mainBot();
  [botId, threadId] = [main.id, main.threadId];
});
afterEach(async () => {
  // Takes back the `fetch` that `connect` has replaced, so that the redirection does not outlast
  // the test.
  vi.unstubAllGlobals();
  await tolva.remove();
  await Promise.all([model.stop(), notes.stop()]);
});

/** Connects a provider and selects its default model. */
async function connect(maker: RuledProvider): Promise<{ instanceId: string; model: string }> {
  // Google, local and plain have neither an instance id nor a group here, so they are added as a
  // compatible server below. The others have a known id and only get their key through the config.
  const { group, instanceId: known, url = model.url, models } = endpoints[maker];
  Object.assign(model, { rules: providerRules[maker], models });
  // When a test connects several providers, this is already a redirecting `fetch`. Wrapping it
  // again changes nothing, because the inner one finds no Google address left to replace.
  const ask = fetch;
  // Redirects requests for Google's address to the test server.
  vi.stubGlobal('fetch', (address: RequestInfo, init?: RequestInit) =>
    ask(String(address).replace(GEMINI, model.origin), init),
  );
  const server = { displayName: 'Mine', url, key: 'sesame-1234' };
  const path = '/api/instances/openai-compat';
  const instanceId = known ?? (await tolva.call('POST', path, server)).body.instanceId;
  if (group) await tolva.call('PUT', '/api/config', { [group]: { key: 'sesame-1234' } });
  const { body } = await tolva.call<{
    instances: { instanceId: string; models: { default: string } }[];
  }>('GET', '/api/instances');
  const found = body.instances.find((one) => one.instanceId === instanceId);
  const modelSelection = { instanceId: String(instanceId), model: String(found?.models.default) };
  await tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection });
  return modelSelection;
}

async function attach(name: string): Promise<string> {
  const answer = await tolva.fetch(`/api/files?name=${name}&uploadId=${name}`, {
    method: 'POST',
    headers: { 'content-type': 'image/png' },
    body: (await createTestPng(900)) as BodyInit,
  });
  const { path } = (await answer.json()) as { path: string };
  return `<attached-image path="${path}" name="${name}" />`;
}

const search = (words: string): Reply => ({
  thought: 'I look it up.',
  calls: [toolCall('session_search', { words })],
});
const say = (text: string): Reply => ({ text });

/** Sends a message with these model replies, and returns the last answer. */
async function ask(text: string, ...replies: Reply[]): Promise<string> {
  // The queue is replaced, not extended, so replies left over from an earlier step cannot answer
  // this message.
  model.replies = replies;
  return (await tolva.ask(text)).text;
}

test.each(Object.keys(providerRules) as RuledProvider[])(
  'a long conversation sends only valid requests to %s',
  async (maker) => {
    await connect(maker);
    const server = { name: 'notes', type: 'http', url: notes.url };
    await tolva.call('POST', '/api/mcp/servers', server);
    await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
    expect(await ask('Good morning', { thought: 'A greeting.', text: 'Hello!' })).toBe('Hello!');
    const note = toolCall('memory_update', { fact: 'Anna drinks tea' });
    const both = { ...search('tea'), text: 'One moment.' };
    both.calls = [...(both.calls ?? []), note];
    expect(await ask('Anna drinks tea', both, say('Noted.'))).toBe('Noted.');
    expect(await ask('What does she drink?', say('Tea.'))).toBe('Tea.');
    expect(await ask(`Look ${await attach('photo.png')}`, say('Nice.'))).toBe('Nice.');
    const again = { thought: 'Again.', calls: [toolCall('read_file', { name: 'photo.png' })] };
    expect(await ask('And again?', again, say('Still nice.'))).toBe('Still nice.');

    // The user stops the turn after a step, then in the middle of a sentence.
    for (const last of [
      { isSilent: true } as const,
      { text: 'I think', isSilent: true } as const,
    ]) {
      model.replies = [search('milk'), last];
      const count = model.requests.length;
      await tolva.send('Did we speak of milk?');
      // The first request gets the search call, and the second brings its result. Two new requests
      // therefore mean that one step is complete and the last reply is under way, which is the
      // moment to interrupt.
      await expect.poll(() => model.requests.length).toBe(count + 2);
      await tolva.call('POST', `/api/bots/${botId}/interrupt`, { threadId });
      await tolva.waitUntilIdle();
      expect(await ask('Leave it', say('All right.'))).toBe('All right.');
    }

    // The user writes while the bot is working.
    let release = () => {};
    // The reply with the search is held back until `release` is called, so 'And of cake?' is sent
    // while the turn is still running. A promise runs its function at once, so `release` is
    // already the real one when the reply is queued.
    const after = new Promise<void>((resolve) => {
      release = resolve;
    });
    model.replies = [{ ...search('bread'), after }, say('No bread, no cake.')];
    await tolva.send('Did we speak of bread?');
    await tolva.send('And of cake?');
    release();
    expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('No bread, no cake.');

    // The user types an answer instead of using the card.
    const card = toolCall('show_widget', { question: 'Which day?', options: ['Monday', 'Friday'] });
    await ask('Plan a day', { thought: 'Which?', calls: [card] });
    expect(await ask('Neither, take Sunday', say('Sunday it is.'))).toBe('Sunday it is.');

    // The new engine gets the same data folder, so it has to rebuild the conversation from what is
    // stored there.
    const settings = { dataFolder: tolva.folder, testProviderUrl: model.url };
    await tolva.stop();
    tolva = await TestEngine.start(settings);
    expect(await ask('Are you still there?', search('Sunday'), say('Yes.'))).toBe('Yes.');

    // Earlier messages must be sent unchanged: providers only cache a request up to the first
    // difference.
    const talk = model.requests.filter(({ messages }) => messages.length > 1);
    // `slice(1)` shifts the list by one, so `talk[index]` is the request before this one. Its last
    // message is not compared, because `PromptBuilder` merges notes into the end that apply to a
    // single request.
    talk.slice(1).forEach(({ messages }, index) => {
      const known = talk[index]?.messages.slice(0, -1) ?? [];
      expect(messages.slice(0, known.length)).toEqual(known);
    });
    // The summary must come after the comparison above, because it replaces the start of the
    // conversation.
    model.createReply = () => say('They spoke of tea and milk.');
    await tolva.call('POST', `/api/threads/${threadId}/compact`, {});
    expect(await ask('What did we speak of?', search('tea'), say('Tea.'))).toBe('Tea.');
    expect(model.faults).toEqual([]);
  },
);

/** Decides on the newest card with this title, and returns the text that follows. */
async function decide(title: string, decision: object, ...replies: Reply[]): Promise<string> {
  model.replies = replies;
  const cards = (await tolva.messages()).flatMap(({ card }) => (card?.title === title ? card : []));
  const answer = { requestId: cards.at(-1)?.requestId, ...decision };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, answer);
  return (await tolva.waitUntilIdle()).findLast(({ kind }) => kind !== 'digest')?.text ?? '';
}
/** The results at the end of the last request, after everything else. */
function readNewResults(): string[] {
  const messages = model.requests.at(-1)?.messages ?? [];
  // Everything behind the last message of another role is a tool result. If the request ends with
  // a user message, the list is empty.
  const before = messages.findLastIndex(({ role }) => role !== 'tool');
  return messages.slice(before + 1).map(({ content }) => String(content));
}

test.each(Object.keys(providerRules) as RuledProvider[])(
  '%s reads a late decision as something new, also after a summary',
  async (maker) => {
    const plan = (name: string) =>
      toolCall('trigger', { name, prompt: `Do ${name}.`, schedule: '0 8 * * 1' });
    const propose = (...names: string[]): Reply => ({
      thought: 'A plan.',
      calls: [toolCall('session_search', { words: 'plan' }), ...names.map(plan)],
    });
    const summarize = async () => {
      model.replies = [say('They plan things.')];
      expect((await tolva.call('POST', `/api/threads/${threadId}/compact`, {})).status).toBe(200);
    };
    await connect(maker);
    await ask('Plan two things', propose('Garden', 'Taxes'));
    await ask('How are you?', say('Fine.'));
    expect(await decide('Garden', { behavior: 'allow' }, say('It is planned.'))).toMatch(/planned/);
    // The single entry shows that the approval of Garden did not carry on to Taxes: 'How are you?'
    // was sent in between.
    expect(readNewResults()).toEqual([expect.stringContaining('exists now')]);
    // This question is asked while the user is already writing the next message.
    let release = () => {};
    const after = new Promise<void>((resolve) => {
      release = resolve;
    });
    model.replies = [{ ...propose('Boat'), after }, search('late'), say('No.')];
    await tolva.send('Now the boat');
    await tolva.send('Is it late?');
    release();
    expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('No.');
    const denial = { behavior: 'deny', message: 'We sold it' };
    expect(await decide('Boat', denial, search('boat'), say('I see.'))).toBe('I see.');
    // The turn after the denial makes two requests, one answered with the search and one with 'I
    // see.'. The decision must stand at the end of the first, which is the last but one overall.
    expect(JSON.stringify(model.requests.at(-2)?.messages.at(-1))).toContain('We sold it');
    await ask('Thanks', say('Any time.'));
    const talk = model.requests.filter(({ messages }) => messages.length > 1);
    talk.slice(1).forEach(({ messages }, index) => {
      const known = talk[index]?.messages.slice(0, -1) ?? [];
      expect(messages.slice(0, known.length)).toEqual(known);
    });

    const question = { question: 'Which colour?', options: ['Blue', 'Red'] };
    await ask('Paint it', { thought: 'Which?', calls: [toolCall('show_widget', question)] });
    // The question is still open at this point, so it has to be kept beside the summary for the
    // later decision to make sense to the model.
    await summarize();
    const blue = { behavior: 'answer', message: 'Blue' };
    expect(await decide('Which colour?', blue, search('blue'), say('Blue it is.'))).toMatch(/Blue/);
    expect(JSON.stringify(model.requests.at(-2)?.messages.at(-1))).toContain('chose: Blue');
    expect(await ask('Thanks', say('Any time.'))).toBe('Any time.');

    await ask('Plan two more', propose('Letters', 'Cake'));
    await summarize();
    // Unlike with Garden and Taxes, the user has written nothing since the question. The approval
    // for the whole chat therefore carries on to Cake, and both results arrive although a summary
    // was made in between.
    await decide('Letters', { behavior: 'allow', always: true }, say('Both are planned.'));
    expect(readNewResults()).toEqual([
      expect.stringContaining('exists now'),
      expect.stringContaining('This is done'),
    ]);
    expect(model.faults).toEqual([]);
  },
);

test('each provider accepts a conversation that all the others have continued', async () => {
  const names = Object.keys(providerRules) as RuledProvider[];
  // In the first round the first provider has nothing to continue. The second round shows each
  // provider what all the others have added.
  for (const maker of [...names, ...names]) {
    await connect(maker);
    expect(await ask('Did we speak of tea?', search('tea'), say('No.'))).toBe('No.');
  }
  expect(model.faults).toEqual([]);
});

test.each(Object.keys(providerRules) as RuledProvider[])(
  '%s continues an answer that another provider broke off',
  async (maker) => {
    const busy = await TestModel.start();
    try {
      const instanceId = await tolva.connectModel(busy);
      const backup = await connect(maker);
      const modelSelection = { instanceId, model: 'small' };
      // `connect` has just selected the provider under test. This puts the busy server first and
      // leaves that provider as the fallback.
      await tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection, fallback: [backup] });
      busy.replies = [search('tea'), { text: 'I have', isCut: true }];
      expect(await ask('Did we speak of tea?', search('milk'), say('not.'))).toBe('not.');
      expect(model.requests[0]?.messages.at(-2)?.content).toBe('I have');
      expect(model.faults).toEqual([]);
    } finally {
      // `afterEach` does not know this server, so it is stopped here even if an expectation fails.
      await busy.stop();
    }
  },
);

test('OpenAI continues with tool calls that were made over the common protocol', async () => {
  const { instanceId, model: name } = await connect('plain');
  await ask('Did we speak of tea?', search('tea'), say('No.'));
  const openai = await connect('openai');
  // Makes the stored answers of the plain server look like answers of the OpenAI model, so the
  // engine treats the earlier tool call as that model's own. The quotes are part of the search
  // text, so only a complete JSON string is replaced.
  tolva.engine.db.run(
    'UPDATE messages SET record = replace(record, ?, ?)',
    `"${instanceId}/${name}"`,
    `"${openai.instanceId}/${openai.model}"`,
  );
  expect(await ask('Are you sure?', search('milk'), say('Yes.'))).toBe('Yes.');
  // The arguments are JSON inside a string, so the outer `JSON.stringify` puts a backslash before
  // their quotes.
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('{\\"words\\":\\"tea\\"}');
  expect(model.faults).toEqual([]);
});
