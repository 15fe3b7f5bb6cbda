/*
 * Checks that a chat still ends with a usable answer when the model provider is slow, strict or
 * broken. Before a test, an engine and a scripted model server start, and the server is connected
 * as one instance that stands behind both `small` and `large`. A test queues `replies` or sets
 * `createReply`, may set `rules`, talks to the bot through the engine, and then reads `requests`
 * and `faults` to see what reached the provider. Main and fallback model take their replies from
 * the same queue, so the order of the replies is the order of the requests, and only the model
 * name in a request tells who was asked.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { type ProviderRules, providerRules } from '../../integrations/models/testProviderRules';
import { TestEngine } from '../../testEngine';
import { createTestPng } from '../../workspaces/files/testImage';

/**
 * Tests that restart the engine must assign the new one here, because `afterEach` removes whatever
 * this holds.
 */
let tolva: TestEngine;
let model: TestModel;
let instanceId: string;
let botId: string;

beforeEach(async () => {
  // Two seconds keep the silent provider case short, and its pattern expects this number in the
  // notice: "not responded for 2".
  const modelTimeouts = { first: 2000, between: 2000 };
  [tolva, model] = await Promise.all([TestEngine.start({ modelTimeouts }), TestModel.start()]);
  // Needs both servers running, so it waits for the pair above.
  instanceId = await tolva.connectModel(model);
  botId = (await tolva.mainBot()).id;
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/** Uploads a file and returns its tag for a message. */
async function attach(name: string, type: string, content: Buffer): Promise<string> {
  // The name doubles as the upload id, so files within a test need different names. It goes into
  // the query unescaped and must be free of characters such as `&` or `#`.
  const path = `/api/files?name=${name}&uploadId=${name}`;
  const headers = { 'content-type': type };
  const answer = await tolva.fetch(path, { method: 'POST', headers, body: content as BodyInit });
  const { path: stored } = (await answer.json()) as { path: string };
  return `<attached-image path="${stored}" name="${name}" />`;
}

const search = (words: string): Reply => ({
  calls: [toolCall('session_search', { words })],
});
/**
 * Five different words, so that this is not mistaken for a repeated call, which has a case of its
 * own.
 */
const steps = ['one', 'two', 'three', 'four', 'five'].map(search);
const refusal = (error: string, status = 400): Reply => ({ status, error });
/**
 * `retry-after` counts seconds. One second is worth waiting for; the case with a fallback model
 * replaces it by 40 to make the engine change models instead.
 */
const busy: Reply = { status: 429, headers: { 'retry-after': '1' }, error: 'Slow down' };
const fine: Reply = { text: 'All is well.' };

interface TestCase {
  /**
   * Used up in order by both models together. A reply left over at the end fails the test.
   */
  replies: Reply[];
  /** The expected end of the answer. */
  ends: RegExp;
  /**
   * Laid over `usualRules`, so a case names just what differs.
   */
  rules?: ProviderRules;
  /**
   * The user's messages in order. The answer to the last one is judged, and the pictures go with
   * it.
   */
  says?: string[];
  /** The sizes in bytes of the pictures in the last message. */
  pictures?: number[];
  /** The expected number of requests to the fallback model. */
  backup?: number;
  /** The only tool that the last request must not contain. */
  lacks?: string;
  /** The expected number of pictures in the last request. */
  shown?: number;
}

/**
 * The base for the table of cases below; the later tests set their own rules.
 */
const usualRules: ProviderRules = { ...providerRules.plain, window: 8000 };

// The name of a case completes the test's title. In the case that limits pictures, for example,
// the limit is 40,000 bytes and the files have 50,000 and 20,000: `0.png` is left out and named in
// the notice, `1.png` is sent, so `shown` is 1.
test.each<[string, TestCase]>([
  [
    'is busy after five steps and then drops the connection',
    { replies: [...steps, busy, { isDropped: true }, fine], ends: /^All is well\.$/ },
  ],
  [
    'is busy for a while and there is no fallback model',
    { replies: [steps[0] ?? fine, busy, busy, busy, busy, busy, fine], ends: /^All is well\.$/ },
  ],
  [
    'is busy for too long and there is a fallback model',
    {
      replies: [{ ...busy, headers: { 'retry-after': '40' } }, fine],
      ends: /^\*The model is busy\. large takes over\.\*\s+All is well\.$/,
      backup: 1,
    },
  ],
  [
    'does not respond',
    {
      replies: [{ isSilent: true }, fine],
      ends: /not responded for 2 .*All is well\.$/s,
      backup: 1,
    },
  ],
  [
    'sends an empty answer',
    { replies: [{}, fine], ends: /gave no answer.*All is well\.$/s, backup: 1 },
  ],
  [
    'withholds its answer',
    {
      replies: [{ finish: 'content_filter' }, fine],
      ends: /blocked the answer.*All is well\.$/s,
      backup: 1,
    },
  ],
  [
    'breaks off in the middle and the user writes “continue”',
    {
      replies: [{ text: 'All is', isCut: true }, { text: 'well.' }],
      says: ['How is it?', 'continue'],
      ends: /^well\.$/,
    },
  ],
  [
    'breaks off in the middle and a fallback model continues',
    {
      replies: [{ text: 'All is', isCut: true }, { text: 'well.' }],
      ends: /^\*The model stopped in the middle.* takes over\.\*\s+well\.$/,
      backup: 1,
    },
  ],
  [
    'sends reasoning before each step',
    {
      replies: [
        { ...search('tea'), thought: 'Tea, then.' },
        { ...fine, thought: 'Nothing.' },
      ],
      rules: { keepsThoughts: true },
      ends: /^All is well\.$/,
    },
  ],
  [
    'first sends invalid tool arguments',
    {
      replies: [
        { calls: [{ name: 'session_search', arguments: '{"words":' }] },
        { calls: [{ name: 'session_search', arguments: '"tea"' }] },
        search('tea'),
        fine,
      ],
      ends: /^All is well\.$/,
    },
  ],
  [
    'sends no answer after its last step',
    { replies: [search('tea'), {}, fine], ends: /^All is well\.$/ },
  ],
  [
    'repeats the same tool call until it is warned',
    { replies: [search('tea'), search('tea'), search('tea'), fine], ends: /^All is well\.$/ },
  ],
  [
    'refuses one of the tools',
    {
      replies: [
        refusal("Invalid schema for function 'write_file': type is missing"),
        search('a'),
        fine,
      ],
      ends: /^All is well\.$/,
      lacks: 'write_file',
    },
  ],
  [
    'limits the size of pictures',
    {
      replies: [fine],
      rules: { picture: 40_000 },
      pictures: [50_000, 20_000],
      shown: 1,
      ends: /^\*[^*]*does not accept the file 0\S*png[^*]*\*\s+All is well\.$/,
    },
  ],
  [
    'does not accept pictures',
    {
      replies: [refusal('No endpoints found that support image input', 404), fine],
      pictures: [10],
      shown: 0,
      ends: /^\*This model cannot see pictures[^*]*\*\s+All is well\.$/,
    },
  ],
])('the bot still answers if the provider %s', async (_, testCase) => {
  const { replies, ends, rules, says = ['How is it?'], pictures = [], backup = 0 } = testCase;
  // Without a number of its own, a case expects all its pictures to arrive.
  const { lacks = '', shown = pictures.length } = testCase;
  // A fallback is set up just for the cases that expect to use it. In the others `small` has to
  // recover without help.
  const fallback = backup ? [{ instanceId, model: 'large' }] : [];
  const modelSelection = { instanceId, model: 'small' };
  await tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection, fallback });
  // The list is copied because the queue is emptied during the test, while the table should stay
  // as written.
  Object.assign(model, { replies: [...replies], rules: { ...usualRules, ...rules } });
  // The index makes the names differ and lets a pattern point to one file, as with `0.png`.
  const files = pictures.map(async (bytes, index) =>
    attach(`${index}.png`, 'image/png', await createTestPng(bytes)),
  );
  // Uploads must be finished before the message is sent, since the tags contain the stored paths.
  const words = [says.at(-1), ...(await Promise.all(files))].join(' ');
  // Asked one after the other: “continue” makes sense only once the broken answer is in the chat.
  for (const text of says.slice(0, -1)) await tolva.ask(text);
  const last = await tolva.ask(words);
  expect(last.text).toMatch(ends);
  // Also passes if the field is absent; just an explicit failure counts.
  expect(last.turnSucceeded).not.toBe(false);
  // Proves that the engine made as many requests as the case planned, and did not give up or
  // finish early.
  expect(model.replies).toEqual([]);
  expect(model.requests.filter((asked) => asked.model === 'large')).toHaveLength(backup);
  const { messages = [], tools = [] } = model.requests.at(-1) ?? {};
  const offered = tools.map((tool) => tool.function.name);
  // Refusing one tool must not cost the bot the others, so `session_search` has to be offered
  // still.
  expect([offered.includes('session_search'), offered.includes(lacks)]).toEqual([true, false]);
  // Splitting gives one part more than there are pictures: with one picture there are two parts,
  // and 2 - 1 is 1.
  expect(JSON.stringify(messages).split('data:image/').length - 1).toBe(shown);
  // The engine must not send anything that it already knew the provider would reject. Only the
  // size of pictures cannot be known before.
  expect(model.faults.filter((fault) => !fault.startsWith('image exceeds'))).toEqual([]);
});

test.each([
  ['one tool', "Invalid schema for function 'write_file': type is missing", /write_file/],
  ['all tools', 'small does not support tools', /cannot use tools/],
])(
  'a refusal of %s is remembered after a restart, and reported in each chat',
  async (_, error, notice) => {
    await choose('small');
    // The refusal answers the first request and `fine` the second, which the engine sends by
    // itself.
    model.replies = [refusal(error), fine];
    expect((await tolva.ask('How is it?')).text).toMatch(notice);
    tolva = await tolva.restart();
    model.replies = [fine];
    // Compares the whole text, so a notice repeated in the same chat would fail here.
    expect((await tolva.ask('And now?')).text).toBe(fine.text);
    const path = `/api/bots/${botId}/tasks`;
    const { task } = (await tolva.call<{ task: { threadId: string } }>('POST', path)).body;
    const { threadId } = task;
    model.replies = [fine];
    await tolva.send('How is it here?', { threadId });
    // The new chat gets the notice although its own request met no refusal, so it comes from what
    // the engine remembers. The streamed requests add up to four: two for the first question, one
    // after the restart and one here.
    expect((await tolva.waitUntilIdle(threadId)).at(-1)?.text).toMatch(notice);
    // Only answers are streamed. The request that creates the title of the new chat does not
    // count.
    expect(model.requests.filter(({ stream }) => stream)).toHaveLength(4);
  },
);

test('only the refused picture is left out for a day, also after a restart, and later ones are seen', async () => {
  await choose('large');
  model.rules = {};
  // Different sizes give different contents, by which the pictures are told apart in a request.
  const pictures = await Promise.all([900, 1900, 2900].map(createTestPng));
  const codes = pictures.map((picture) => picture.toString('base64'));
  // Gives one boolean for each picture, in order: `[false, true, false]` means that only the
  // second was in the request.
  const listSeen = (asked = model.requests.at(-1)) =>
    codes.map((code) => JSON.stringify(asked?.messages).includes(code));
  // Refuses whatever contains the first picture, with an error that does not say which one is
  // meant. The engine has to find out by itself.
  model.createReply = (asked) =>
    listSeen(asked)[0] ? refusal('Unable to process input image. Please retry.') : fine;
  const attachPicture = (index: number) =>
    attach(`photo-${index}.png`, 'image/png', pictures[index] as Buffer);
  const { text } = await tolva.ask(`Look ${await attachPicture(0)} ${await attachPicture(1)}`);
  expect(text).toMatch(/^\*[^*]*does not accept the file photo-0\.png[^*]*\*\s+All is well\.$/);
  expect(listSeen()).toEqual([false, true, false]);
  tolva = await tolva.restart();
  // Exactly one more request may follow. A second one would mean that the restarted engine had
  // tried the refused picture again.
  const count = model.requests.length;
  expect((await tolva.ask(`And this? ${await attachPicture(2)}`)).text).toBe(fine.text);
  expect(listSeen()).toEqual([false, true, true]);
  expect(model.requests).toHaveLength(count + 1);

  // The cause may have been a fault of the provider that is over.
  model.createReply = () => fine;
  // 24 times 3,600,000 milliseconds is one day, after which the refusal no longer holds.
  tolva.engine.clock.advance(24 * 3600_000);
  await tolva.ask('And now?');
  // The conversation is sent again with its earlier pictures, so the first one now reaches the
  // model too.
  expect(listSeen()).toEqual([true, true, true]);
});

/**
 * Reads the ids when it is called, and may stand below tests that use it because their bodies run
 * after the module has loaded.
 */
const choose = (name: string) =>
  tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection: { instanceId, model: name } });

test('a provider that requires reasoning with each tool call continues after another model', async () => {
  await choose('small');
  model.replies = [search('tea'), fine];
  await tolva.ask('Did we speak of tea?');
  await choose('large');
  // From here on the provider wants reasoning with tool calls, but the call about tea from `small`
  // is in the history without any.
  model.rules = { keepsThoughts: true };
  // The search and the first `fine` serve the question about milk, the last `fine` serves the
  // thanks.
  model.replies = [{ ...search('milk'), thought: 'Milk.' }, fine, fine];
  expect((await tolva.ask('And of milk?')).text).toBe('All is well.');
  expect((await tolva.ask('Thanks')).text).toBe('All is well.');
  // One fault over both questions: the engine may run into the rule once, but must not do so again
  // with the next message.
  expect(model.faults).toHaveLength(1);
});

test('if a provider refuses a call with and without its reasoning, the call is sent as text', async () => {
  await choose('large');
  model.rules = {};
  // The first and third refusals object to the reasoning that was sent, the second to its absence.
  // With both forms ruled out, the last request has to do without a tool call.
  model.replies = [
    { ...search('tea'), thought: 'Tea.' },
    refusal('Invalid `signature` in `thinking` block'),
    refusal('Expected `thinking`, but found `tool_use`'),
    refusal('Invalid `signature` in `thinking` block'),
    fine,
  ];
  expect((await tolva.ask('Did we speak of tea?')).text).toBe('All is well.');
  const { messages = [] } = model.requests.at(-1) ?? {};
  // No tool result may be left, since it would refer to a call that is no longer sent as one.
  expect(messages.some(({ role }) => role === 'tool')).toBe(false);
  expect(JSON.stringify(messages)).toContain('You have called session_search');
});

interface Listed {
  instanceId: string;
  models: { options: { id: string; lacks?: string[] }[] };
}

test('a model without tools gets the tool calls of another model as text', async () => {
  await choose('small');
  model.rules = {};
  model.replies = [search('tea'), fine];
  await tolva.ask('Did we speak of tea?');
  await choose('large');
  // `large` refuses tools as a whole, so the repeated request must do without them and also
  // without the traces of the search by `small`.
  model.replies = [refusal('large does not support tools'), fine];
  expect((await tolva.ask('Thanks')).text).toMatch(/cannot use tools.*All is well\.$/s);
  // The model list also shows unsupported features, until they expire.
  const listLacks = async () => {
    const { instances } = (await tolva.call<{ instances: Listed[] }>('GET', '/api/instances')).body;
    const maker = instances.find((one) => one.instanceId === instanceId);
    return maker?.models.options.map(({ id, lacks }) => [id, lacks]);
  };
  expect(await listLacks()).toContainEqual(['large', ['tools']]);
  // Both models belong to the same instance, yet the refusal marks just the one that gave it.
  expect(await listLacks()).toContainEqual(['small', undefined]);
  const { messages, tools } = model.requests.at(-1) ?? {};
  // The list of tools has to be absent, not merely empty.
  expect([tools, messages?.some(({ role }) => role === 'tool')]).toEqual([undefined, false]);
});
