/*
 * Checks how the engine recovers when a model server rejects a request, by running a whole engine
 * against a scripted test model. A test makes the model refuse requests by their content, asks
 * through the engine, then counts and inspects what the model received. Refused requests are
 * counted too, so a total tells how many attempts a turn took. Several tests restart the engine in
 * between, to show that what a refusal taught it outlasts the process.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  type ModelRequest,
  type Reply,
  TestModel,
  toolCall,
} from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import { createTestPng } from '../../workspaces/files/testImage';
import { createTestPdf } from '../../workspaces/files/testPdf';

let tolva: TestEngine;
let model: TestModel;

beforeEach(async () => {
  // The model starts first because the engine needs its address.
  model = await TestModel.start();
  model.rules = {};
  tolva = await TestEngine.start({ testProviderUrl: model.url });
});
// Tests put the restarted engine back into `tolva`, so the cleanup removes the one that is running
// now.
afterEach(() => {
  vi.unstubAllGlobals();
  return Promise.all([tolva.remove(), model.stop()]);
});

/**
 * Uploads a file and returns the tag that a message uses to refer to it. The name goes into the
 * address unescaped and serves as the upload id as well, so it must be plain and unique within a
 * test.
 */
async function attach(name: string, type: string, content: Buffer): Promise<string> {
  const answer = await tolva.fetch(`/api/files?name=${name}&uploadId=${name}`, {
    method: 'POST',
    headers: { 'content-type': type },
    body: content as BodyInit,
  });
  const { path } = (await answer.json()) as { path: string };
  return `<attached-file path="${path}" name="${name}" />`;
}

type Sent = ModelRequest & { tool_choice?: unknown };
/**
 * Searches the serialized messages, so a picture is found however deeply its message nests it.
 * `match` gives null without a hit, hence the empty list.
 */
const listPictures = ({ messages }: Sent): string[] =>
  JSON.stringify(messages).match(/data:image\/png;base64,[^"]+/g) ?? [];
/**
 * Leaves out requests that do not stream, so these do not disturb the counts.
 */
const chats = () => model.requests.filter(({ stream }) => stream);

/** Plays a server that refuses some requests, and answers the others with what it has got. */
function refuse(status: number, error: string, isRefused: (request: Sent) => boolean): void {
  // With status 200 the refusal cannot show in the status, so it is sent as a late error within
  // the reply.
  const refusal = status === 200 ? { error, isLate: true } : { status, error };
  model.createReply = (request): Reply => (isRefused(request) ? refusal : { text: 'Yes.' });
}

// The first question sends one picture and passes. The second would send two, is refused, and is
// repeated with the newest alone, which makes three requests. After the restart the third question
// takes a single request, the fourth in all, because the limit of one picture is remembered.
test.each([
  [
    400,
    'You set image=1 (or defaulted to 1) in `--limit-mm-per-prompt`, but passed 2 image items in the same prompt.',
  ],
  [500, 'vision model only supports a single image per message'],
  [200, 'vision model only supports a single image per message'],
])('after the error %i “%s” the model sees the newest picture', async (status, error) => {
  await tolva.connectModel(model, 'large');
  const pictures = await Promise.all([900, 1900, 2900].map(createTestPng));
  const codes = pictures.map((picture) => picture.toString('base64'));
  const show = async (index: number) =>
    tolva.ask(`Look ${await attach(`${index}.png`, 'image/png', pictures[index] as Buffer)}`);
  // Tells for each of the three pictures whether the last request contained it.
  const listSeen = () =>
    codes.map((code) => JSON.stringify(model.requests.at(-1)?.messages).includes(code));
  refuse(status, error, (request) => listPictures(request).length > 1);
  expect((await show(0)).text).toBe('Yes.');
  expect((await show(1)).text).toBe('Yes.');
  expect(listSeen()).toEqual([false, true, false]);
  expect(chats()).toHaveLength(3);
  tolva = await tolva.restart();
  expect((await show(2)).text).toBe('Yes.');
  expect(listSeen()).toEqual([false, false, true]);
  expect(chats()).toHaveLength(4);
});

const hasTools = ({ tools = [] }: Sent) => tools.length > 0;
const noToolChoice =
  "No endpoints found that support the provided 'tool_choice' value. To learn more about provider routing, visit: https://openrouter.ai/docs/provider-routing";

test('a provider that does not know `tool_choice` still gets the tools', async () => {
  await tolva.connectModel(model, 'large');
  refuse(404, noToolChoice, (request) => request.tool_choice !== undefined);
  expect((await tolva.ask('How are you?')).text).toBe('Yes.');
  // A refused request would be listed as well, so the single entry means that the first attempt
  // already had tools and no `tool_choice`.
  expect(chats().map(hasTools)).toEqual([true]);
});

// Here the refusal depends on the tools themselves, so the first error returns even when
// `tool_choice` is absent, and the engine has to give up the tools.
test.each([
  [404, noToolChoice],
  [500, 'Unsupported param: tools'],
  [500, 'Unsupported tool_call_parser: qwen'],
  [200, 'This model does not support tools'],
])('after the error %i “%s” the model answers without tools', async (status, error) => {
  await tolva.connectModel(model, 'large');
  refuse(status, error, hasTools);
  // The note about the missing tools comes before the answer. The `s` flag lets the pattern run
  // across line breaks.
  expect((await tolva.ask('How are you?')).text).toMatch(/^\*This model cannot use tools.*Yes\.$/s);
  tolva = await tolva.restart();
  // Counting from here leaves open how many attempts the first turn took. The next one must need
  // exactly one and must not repeat the note.
  const count = chats().length;
  expect((await tolva.ask('And now?')).text).toBe('Yes.');
  expect(chats()).toHaveLength(count + 1);
});

test.each([400, 200])('a model that sees no pictures answers without them (%i)', async (status) => {
  await tolva.connectModel(model, 'large');
  const error = 'Model does not support images. Please use a model that does.';
  refuse(status, error, (request) => listPictures(request).length > 0);
  const photo = await attach('photo.png', 'image/png', await createTestPng(900));
  expect((await tolva.ask(`Look ${photo}`)).text).toMatch(/cannot see pictures.*Yes\.$/s);
  expect((await tolva.ask('And now?')).text).toBe('Yes.');
  // Two requests for the first question, refused and repeated, and one for the second, although
  // the photo is still part of the conversation.
  expect(chats()).toHaveLength(3);
});

const rolesOf = ({ messages }: Sent) => new Set(messages.map(({ role }) => role));

test.each([
  [400, 'System role not supported'],
  [200, 'Only user and assistant roles are supported!'],
])(
  'without a system role (%i “%s”) the first message holds the instructions',
  async (...refusal) => {
    await tolva.connectModel(model, 'large');
    refuse(...refusal, (request) => rolesOf(request).has('system'));
    expect((await tolva.ask('How are you?')).text).toBe('Yes.');
    // The refused request still starts with the instructions. Their text must reappear in the
    // first user message of the accepted one, together with the question, and the tools must stay.
    const [refused, accepted] = chats();
    expect(accepted?.messages[0]?.role).toBe('user');
    expect(accepted?.messages[0]?.content).toContain(refused?.messages[0]?.content);
    expect(accepted?.messages[0]?.content).toContain('How are you?');
    expect(accepted && hasTools(accepted)).toBe(true);
    tolva = await tolva.restart();
    expect((await tolva.ask('And now?')).text).toBe('Yes.');
    expect(chats()).toHaveLength(3);
  },
);

test('a model that knows only two roles still answers after a tool call', async () => {
  await tolva.connectModel(model, 'large');
  model.createReply = (request): Reply => {
    // Once the instructions have moved to the user message, the first request passes and gets a
    // tool call. Its result adds a third role next to user and assistant, which is refused again,
    // so the engine has to go on without tools to reach "None."
    if (rolesOf(request).size > 2 || rolesOf(request).has('system')) {
      return { error: 'Only user and assistant roles are supported!', isLate: true };
    }
    const search = { calls: [toolCall('session_search', { words: 'tea' })] };
    return hasTools(request) ? search : { text: 'None.' };
  };
  expect((await tolva.ask('Which tea?')).text).toMatch(/cannot use tools.*None\.$/s);
});

test.each([
  'llama runner process has terminated: exit status 2',
  "error parsing tool call: raw='{', err=unexpected end of JSON input",
])(
  'after the crash “%s” within its stream, the model is asked again with its tools',
  async (error) => {
    await tolva.connectModel(model, 'large');
    // The second error mentions a tool call but does not say that tools are unsupported. Both
    // requests must therefore carry tools.
    model.replies = [{ error, isLate: true }, { text: 'Yes.' }];
    expect((await tolva.ask('How are you?')).text).toBe('Yes.');
    expect(chats().map(hasTools)).toEqual([true, true]);
  },
);

test('a refusal in the middle of an answer writes nothing twice', async () => {
  await tolva.connectModel(model, 'large');
  // Part of the answer has already been written when the error arrives. Another attempt would
  // write it again, so the turn fails after one request and keeps the partial text.
  model.replies = [
    { text: 'The first half', error: 'This model does not support tools', isLate: true },
  ];
  expect((await tolva.ask('Tell me')).turnSucceeded).toBe(false);
  expect(chats()).toHaveLength(1);
  expect((await tolva.messages()).at(-2)?.text).toBe('The first half');
});

test('a refusal that does not return hides no picture', async () => {
  await tolva.connectModel(model, 'large');
  const photo = await attach('photo.png', 'image/png', await createTestPng(900));
  // This error does not name pictures and the repeated request succeeds, so the photo must stay in
  // the retry and in the next turn.
  model.replies = [{ status: 400, error: 'Provider returned error' }, { text: 'A cat.' }];
  expect((await tolva.ask(`Look ${photo}`)).text).toBe('A cat.');
  await tolva.ask('Are you sure?');
  expect(chats().map((request) => listPictures(request).length)).toEqual([1, 1, 1]);
});

const MB = 1024 * 1024;
const GEMINI = 'https://generativelanguage.googleapis.com';

/** Refuses requests above this size. Returns those that were refused. */
function limitSize(status: number, error: string, limit: number): Sent[] {
  const refused: Sent[] = [];
  refuse(status, error, (request) => {
    const isRefused = JSON.stringify(request).length > limit;
    if (isRefused) refused.push(request);
    return isRefused;
  });
  return refused;
}

/** Returns the last request to the model without the content of its files. */
const readLast = () =>
  JSON.stringify(model.requests.findLast(hasTools)?.messages, (_, value) =>
    typeof value === 'string' && value.startsWith('data:') ? value.split(',', 1)[0] : value,
  );

test('three large PDFs stay below the limit of Google: the older ones are sent as text', async () => {
  // Kept before the stub takes its place, as the stub would otherwise call itself.
  const ask = fetch;
  vi.stubGlobal('fetch', (address: RequestInfo, init?: RequestInit) =>
    ask(String(address).replace(GEMINI, model.origin), init),
  );
  model.rules = null;
  model.models = [{ name: 'models/gemini-4-argon', inputTokenLimit: 1_000_000 }];
  const server = { url: `${GEMINI}/v1beta/openai`, key: 'sesame-1234' };
  await tolva.connectModel(server, 'gemini-4-argon');
  const error = 'Request payload size exceeds the limit: 20971520 bytes.';
  const refused = limitSize(400, error, 20 * MB);
  // Each file grows by 7.5 MB, which is 10 MB in base64. Two of them already fill the 20 MB, so
  // just the newest can go as a file.
  const files = ['Anna', 'Ben', 'Carl'].map((name) => {
    const pdf = createTestPdf(`Dear ${name}`);
    // The reader starts at the end of the file and skips the comment.
    const end = pdf.subarray(pdf.lastIndexOf('startxref'));
    const comment = Buffer.from(`%${'x'.repeat(7.5 * MB)}\n`);
    return attach(`${name}.pdf`, 'application/pdf', Buffer.concat([pdf, comment, end]));
  });
  expect((await tolva.ask(`Read ${(await Promise.all(files)).join(' ')}`)).text).toBe('Yes.');
  expect(readLast()).toMatch(/Dear Anna.*Dear Ben.*data:application\/pdf/);
  // The limit has to be respected in advance, not learned from a refusal.
  expect(refused).toEqual([]);
});

test('a smaller limit for files is found and remembered, without a summary', async () => {
  await tolva.connectModel(model, 'large');
  // A picture of 45,000 bytes takes 60,000 characters, so three of them exceed the limit with
  // 180,000.
  const refused = limitSize(413, 'Request Entity Too Large', 160_000);
  const show = async (name: string, bytes = 45_000) =>
    (await tolva.ask(`Look ${await attach(name, 'image/png', await createTestPng(bytes))}`)).text;
  for (const name of ['a.png', 'b.png', 'c.png']) expect(await show(name)).toBe('Yes.');
  expect(readLast()).toMatch(/a\.png: read_file shows it again.*data:image/);
  expect(refused).toHaveLength(1);
  tolva = await tolva.restart();
  expect(await show('d.png')).toBe('Yes.');
  expect(readLast()).toMatch(/a\.png: read.*c\.png: read.*data:image/);
  // Still one refusal after the restart: the learned limit is applied before sending.
  expect(refused).toHaveLength(1);

  // This picture takes 400,000 characters and cannot fit even alone. The answer names it, and
  // later requests carry a remark in its place.
  expect(await show('large.png', 300_000)).toMatch(/does not accept the file large\S+ .*Yes\.$/s);
  expect(await show('e.png')).toBe('Yes.');
  expect(readLast()).toMatch(/large\.png is not accepted.*data:image/);
  expect(readLast()).not.toContain('What was said before');
});
