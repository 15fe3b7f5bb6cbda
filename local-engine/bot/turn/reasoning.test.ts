/*
 * Checks what is sent back to a model after its answer: signed reasoning, signatures of tool
 * calls, and attached PDFs. A local server plays the provider, streams prepared answers and
 * records each request, and the assertions read those records. The two Claude tests run a whole
 * engine against it through `start`, while the Gemini test drives the model, `ReasoningCollector`
 * and `buildToolMessages` directly. `tolva` and `maker` are shared so that `afterEach` can stop
 * whatever a test has started.
 */
import { tool as defineTool, jsonSchema, type ModelMessage, streamText } from 'ai';
import { afterEach, expect, test } from 'vitest';
import { createModel } from '../../integrations/models/modelServer';
import { TestServer } from '../../integrations/models/testServer';
import { TestEngine } from '../../testEngine';
import type { ToolCall } from '../../wire';
import { createTestPdf } from '../../workspaces/files/testPdf';
import { getReasoningKey, ReasoningCollector } from './reasoning';
import { buildToolMessages } from './toolCallMessages';

let tolva: TestEngine | undefined;
let maker: TestServer;
afterEach(async () => {
  await Promise.all([tolva?.remove(), maker?.stop()]);
  // The Gemini test starts no engine, so without this reset the engine of an earlier test would be
  // removed a second time.
  tolva = undefined;
});

/**
 * Frames each object as a server-sent event; the blank line is what ends one.
 */
const events = (...parts: object[]) =>
  parts.map((part) => `data: ${JSON.stringify(part)}\n\n`).join('');

const tool = 'session_search';
const input = { words: 'tea' };

/** A response in content blocks, as Anthropic's API streams it. */
function makeClaudeStream(...blocks: { start: object; deltas: object[] }[]): string {
  const usage = { input_tokens: 9, output_tokens: 9 };
  const message = { id: '1', model: 'm', role: 'assistant', content: [], usage };
  return events(
    { type: 'message_start', message },
    ...blocks.flatMap(({ start, deltas }, index) => [
      { type: 'content_block_start', index, content_block: start },
      ...deltas.map((delta) => ({ type: 'content_block_delta', index, delta })),
      { type: 'content_block_stop', index },
    ]),
    { type: 'message_delta', delta: { stop_reason: 'end_turn' }, usage },
    { type: 'message_stop' },
  );
}
const makeTextBlock = (text: string) => ({
  start: { type: 'text', text: '' },
  deltas: [{ type: 'text_delta', text }],
});

/**
 * `answer` runs anew for each request except the one for the model list, so a test can answer by
 * turn or by what was just sent.
 */
async function start(answer: () => string | object): Promise<TestEngine> {
  const list = { data: [{ id: 'claude-x', display_name: 'X' }] };
  maker = await TestServer.start(({ path }) => (path.includes('/models?') ? list : answer()));
  const engine = await TestEngine.start({ testProviderUrl: maker.url });
  await engine.call('PUT', '/api/config', { anthropic: { key: 'good' } });
  const { id } = await engine.mainBot();
  const modelSelection = { instanceId: 'claudeApi', model: 'claude-x' };
  await engine.call('PATCH', `/api/bots/${id}`, { modelSelection });
  tolva = engine;
  return engine;
}

async function attachPdf(engine: TestEngine, text: string): Promise<string> {
  const answer = await engine.fetch(`/api/files?name=letter.pdf`, {
    method: 'POST',
    headers: { 'content-type': 'application/pdf' },
    body: createTestPdf(text) as BodyInit,
  });
  const { path } = (await answer.json()) as { path: string };
  return `<attached-file path="${path}" name="letter.pdf" />`;
}

test('Claude gets its signed reasoning back, and a PDF as a document', async () => {
  const thought = {
    start: { type: 'thinking', thinking: '' },
    deltas: [
      { type: 'thinking_delta', thinking: 'I look.' },
      { type: 'signature_delta', signature: 'signed' },
    ],
  };
  // The input is empty at the start of the block and arrives as JSON text in a delta, as in a real
  // stream.
  const uses = (id: string, name: string, input: object) => ({
    start: { type: 'tool_use', id, name, input: {} },
    deltas: [{ type: 'input_json_delta', partial_json: JSON.stringify(input) }],
  });
  const calls = [uses('a', tool, input), uses('b', 'memory_update', { fact: 'Anna gets letters' })];
  // The first question uses up both answers: one calls the tools, the other follows their results.
  // Later questions all get "Yes."
  const answers = [
    makeClaudeStream(thought, makeTextBlock('One moment.'), ...calls),
    makeClaudeStream(makeTextBlock('No.')),
  ];
  const engine = await start(() => answers.shift() ?? makeClaudeStream(makeTextBlock('Yes.')));
  const letter = await attachPdf(engine, 'Dear Anna');
  expect((await engine.ask(`Did we speak of this? ${letter}`)).text).toBe('No.');
  // `before` is the request with the question alone, `body` the one that also carries the tool
  // results.
  const [before, body] = maker.requests.slice(-2).map((asked) => asked.body);
  const { messages, system } = body as { messages: object[]; system: object[] };
  // `toMatchObject` compares the length of arrays too, so an additional block in the assistant's
  // message or after the tool results fails the test.
  expect(messages.slice(-3)).toMatchObject([
    {
      role: 'user',
      content: expect.arrayContaining([expect.objectContaining({ type: 'document' })]),
    },
    {
      role: 'assistant',
      content: [
        { type: 'thinking', thinking: 'I look.', signature: 'signed' },
        { type: 'text', text: 'One moment.' },
        { type: 'tool_use', name: tool },
        { type: 'tool_use', name: 'memory_update' },
      ],
    },
    {
      role: 'user',
      content: [
        { type: 'tool_result' },
        // A text after the tool results would look like the next question.
        { type: 'tool_result', cache_control: { type: 'ephemeral' } },
      ],
    },
  ]);
  expect(system.at(-1)).toMatchObject({ cache_control: { type: 'ephemeral' } });
  // `memory_update` has run between the two requests, yet the system prompt must stay the same,
  // since a change would invalidate the provider's cache.
  expect(system).toEqual(before?.system);

  // New notes are sent with the next question and stay there.
  const findNewsIndex = () => {
    const body = maker.requests.at(-1)?.body as { messages: object[] } | undefined;
    return body?.messages.findIndex((one) => /New in.*Anna gets/.test(JSON.stringify(one)));
  };
  await engine.ask('Who gets letters?');
  // `messages` ends with the tool results. If it holds 3 messages, the answer "No." takes index 3
  // and the next question, with the note, index 4.
  expect(findNewsIndex()).toBe(messages.length + 1);
  await engine.ask('And who else?');
  // The same index although the latest question now stands two messages further on: the note stays
  // with the question that first brought it.
  expect(findNewsIndex()).toBe(messages.length + 1);
});

test('a PDF that Claude cannot open is sent as text, and the conversation continues', async () => {
  // The provider names the place of the PDF, which is not the newest file.
  const refused = createTestPdf('Dear Anna').toString('base64');
  // Refuses every request whose first message still contains the letter as a PDF, and answers as
  // soon as it is gone. The index in the error counts the blocks of that message, so it points to
  // the letter and not to the plan attached after it.
  const engine = await start(() => {
    const body = maker.requests.at(-1)?.body as { messages: { content: object[] }[] } | undefined;
    const index = body?.messages[0]?.content.findIndex((part) =>
      JSON.stringify(part).includes(refused),
    );
    if (index === undefined || index < 0) return makeClaudeStream(makeTextBlock('Yes.'));
    const message = `messages.0.content.${index}.pdf.source.base64.data: The PDF was not valid.`;
    const error = { type: 'invalid_request_error', message };
    return Response.json({ type: 'error', error }, { status: 400 });
  });
  const letter = await attachPdf(engine, 'Dear Anna');
  const plan = await attachPdf(engine, 'Dear Ben');
  expect((await engine.ask(`Read this ${letter} ${plan}`)).text).toMatch(
    /does not accept the file letter\.pdf, so I'm going by its text.*Yes\.$/s,
  );
  // Base64 would hide the words "Dear Anna", so finding them shows that the letter went as text,
  // while the plan after it is still a document.
  expect(maker.requests.at(-1)?.text).toMatch(/Dear Anna.*"type":"document"/);
  // One refused request and one repetition.
  expect(maker.requests.filter(({ text }) => text.includes('Read this'))).toHaveLength(2);
  // The exact match shows that the letter is neither sent as a PDF again nor reported a second
  // time.
  expect((await engine.ask('Thanks')).text).toBe('Yes.');
});

test('Gemini gets the signatures of its tool calls back', async () => {
  const call = { functionCall: { name: tool, args: input }, thoughtSignature: 'signed' };
  const content = { parts: [call] };
  maker = await TestServer.start(() => events({ candidates: [{ content, finishReason: 'STOP' }] }));
  const model = createModel({ url: maker.url, key: 'k', protocol: 'google' }, 'gemini-3-pro', 9000);
  const ask = async (messages: ModelMessage[]) => {
    // The tool has no `execute`, so `streamText` ends after the call and the test supplies the
    // result itself.
    const tools = { [tool]: defineTool({ inputSchema: jsonSchema({ type: 'object' }) }) };
    const thoughts = new ReasoningCollector();
    const calls: ToolCall[] = [];
    for await (const part of streamText({ model, messages, tools }).fullStream) {
      thoughts.collect(part);
      if (part.type !== 'tool-call') continue;
      const made = { id: part.toolCallId, name: tool, input };
      calls.push(made);
      thoughts.addSignature(made, part.providerMetadata);
    }
    // Runs after the stream has ended, when all signatures are collected, and writes them into the
    // objects in `calls`. `choice` is declared further down, which works because `ask` is first
    // called after that.
    thoughts.attachTo(calls, choice);
    return calls;
  };
  const choice = { instanceId: 'mine', model: 'gemini-3-pro' };
  const question: ModelMessage = { role: 'user', content: 'Did we speak of tea?' };
  const steps = (await ask([question])).map((one) => ({ id: 'm', call: one, result: 'No.' }));
  // The key is "mine/gemini-3-pro", the same that `attachTo` has stored with the call.
  await ask([
    question,
    ...buildToolMessages(steps, { model: getReasoningKey(choice), thoughts: 'some' }),
  ]);
  // Only the second request can contain the signature, as the first held nothing but the question.
  expect(JSON.stringify(maker.requests.at(-1)?.body)).toContain('"thoughtSignature":"signed"');
});
