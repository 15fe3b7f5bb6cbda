/*
 * Runs the model client against a local `TestServer` that plays the different providers. Each
 * handler returns what the provider would send, and the tests check both the parsed result and the
 * request that the server recorded. `read` drives a whole streamed conversation and condenses it
 * into one object to compare. The tests share the variable `server`, which is stopped after each
 * of them, so a test that needs a second server must stop that one itself.
 */
import { generateText, jsonSchema, streamText, tool } from 'ai';
import { afterEach, expect, test } from 'vitest';
import { detectSoftware } from './localContextWindow';
import { createModel, listModels, type ModelServerAccess, readContextWindow } from './modelServer';
import { effortOption, type ProtocolVariant, protocolOf } from './protocols';
import { type RecordedRequest, TestServer } from './testServer';

let server: TestServer;
// The `?.` covers tests that start no server, such as the protocol table.
afterEach(() => server?.stop());

/**
 * Builds a body with one JSON object per line, the stream format of the native Ollama API.
 */
const lines = (...parts: object[]) => parts.map((part) => `${JSON.stringify(part)}\n`).join('');
/**
 * Builds a body of server-sent events, where a blank line ends each event.
 */
const events = (...parts: object[]) =>
  parts.map((part) => `data: ${JSON.stringify(part)}\n\n`).join('');

/**
 * Sends a picture, an earlier tool call and its result, so that one request exercises the
 * conversion of all three. Returns the text, the thoughts, the tool calls, the errors and the
 * finish reason.
 */
async function read(access: ModelServerAccess, id = 'm') {
  const { fullStream } = streamText({
    model: createModel(access, id, 9000),
    maxRetries: 0,
    // Errors are collected from the stream below, so the default handler, which logs them, is
    // silenced.
    onError: () => {},
    messages: [
      {
        role: 'user',
        content: [
          { type: 'image', image: Buffer.from('abc') },
          { type: 'text', text: 'Look' },
        ],
      },
      {
        role: 'assistant',
        content: [{ type: 'tool-call', toolCallId: 'c1', toolName: 'find', input: { words: 'x' } }],
      },
      {
        role: 'tool',
        content: [
          {
            type: 'tool-result',
            toolCallId: 'c1',
            toolName: 'find',
            output: { type: 'text', value: 'y' },
          },
        ],
      },
    ],
    tools: { find: tool({ inputSchema: jsonSchema({ type: 'object', properties: {} }) }) },
  });
  const seen = { text: '', thought: '', calls: [] as unknown[], errors: [] as unknown[], end: '' };
  // Text and thoughts arrive in pieces and are joined. An error arrives as a part of the stream
  // and doesn't end the loop by throwing.
  for await (const part of fullStream) {
    if (part.type === 'text-delta') seen.text += part.text;
    if (part.type === 'reasoning-delta') seen.thought += part.text;
    if (part.type === 'tool-call') seen.calls.push([part.toolName, part.input]);
    if (part.type === 'error') seen.errors.push(part.error);
    if (part.type === 'finish') seen.end = part.finishReason;
  }
  return seen;
}

test('uses the native Ollama API and sends the context window as `num_ctx`', async () => {
  const message = { role: 'assistant', content: '' };
  server = await TestServer.start(({ path, body }: RecordedRequest) => {
    if (path === '/api/version') return { version: '0.12.0' };
    if (path === '/api/ps') return { models: [{ name: 'm', context_length: 4096 }] };
    if (path === '/api/show') return { model_info: { 'llama.context_length': 131_072 } };
    if (path !== '/api/chat') return undefined;
    // This failure comes as a line of the stream. The end of the test expects it as an error with
    // status 400, so that it is treated like a refused request.
    if (body.model === 'full') return lines({ error: 'input exceeds the context length' });
    const call = { function: { name: 'find', arguments: { words: 'sea' } } };
    return lines(
      { message: { ...message, thinking: 'Hm.' } },
      { message: { ...message, content: 'I look.' } },
      { message: { ...message, tool_calls: [call] } },
      { message, done: true, done_reason: 'stop', prompt_eval_count: 7, eval_count: 3 },
    );
  });
  // The configured address ends in `/v1`, yet the handler expects the native paths under `/api`,
  // so the client has to drop that suffix.
  const url = `${server.url}/v1`;
  const access: ModelServerAccess = { url, software: await detectSoftware({ url }) };
  // The model is loaded with 4096 tokens and could hold 131,072. The expected 16,384 is the
  // default, which a smaller loaded value doesn't lower.
  expect(await readContextWindow(access, { id: 'm', label: 'm' })).toBe(16_384);
  // The server says `stop`, but the finish reason must be `tool-calls`, since the answer contains
  // a call that has to be run.
  expect(await read(access)).toEqual({
    text: 'I look.',
    thought: 'Hm.',
    calls: [['find', { words: 'sea' }]],
    errors: [],
    end: 'tool-calls',
  });
  // The 9000 is the window that `read` passes to `createModel`. Tool results carry the name of the
  // tool, as `tool_name`, and pictures are plain base64 without a data prefix.
  const sent = server.requests.findLast(({ path }) => path === '/api/chat')?.body;
  expect(sent).toMatchObject({
    options: { num_ctx: 9000 },
    messages: [
      { role: 'user', content: 'Look', images: [Buffer.from('abc').toString('base64')] },
      { tool_calls: [{ function: { name: 'find', arguments: { words: 'x' } } }] },
      { role: 'tool', content: 'y', tool_name: 'find' },
    ],
  });
  expect((await read(access, 'full')).errors).toMatchObject([
    { statusCode: 400, message: 'input exceeds the context length' },
  ]);
});

test.each([
  ['the value set by its owner', { parameters: 'stop "x"\nnum_ctx    8192' }, undefined, 8192],
  [
    'the value with which it is loaded',
    { model_info: { 'a.context_length': 99_000 } },
    32_768,
    32_768,
  ],
  ['the maximum of the model', { model_info: { 'a.context_length': 2048 } }, undefined, 2048],
  ['a default that fits a home computer', {}, undefined, 16_384],
])('uses %s as the context window of an Ollama model', async (_, shown, loaded, window) => {
  // Requests other than `/api/ps` get the model details. When `loaded` is undefined, JSON leaves
  // the field out, as if the model had no known loaded length.
  server = await TestServer.start(({ path }) =>
    path === '/api/ps' ? { models: [{ model: 'm', context_length: loaded }] } : shown,
  );
  const access: ModelServerAccess = { url: `${server.url}/v1/`, software: 'ollama' };
  // The listed window of 5 must lose against what Ollama reports, and even against the default.
  expect(await readContextWindow(access, { id: 'm', label: 'm', contextWindow: 5 })).toBe(window);
});

test('reads the loaded context length of an LM Studio model', async () => {
  server = await TestServer.start(({ path }) => {
    // The maximum of 9000 differs from the loaded 7000 on purpose, so the test fails if the wrong
    // one is used.
    if (path === '/api/v0/models') return { data: [{ id: 'org/m', max_context_length: 9000 }] };
    return path === '/api/v0/models/org/m' ? { loaded_context_length: 7000 } : undefined;
  });
  const url = `${server.url}/v1`;
  const access = { url, software: await detectSoftware({ url }) };
  expect(await readContextWindow(access, { id: 'org/m', label: 'm' })).toBe(7000);
  // The server knows no model `other`, so the fallback of 4096 applies.
  expect(await readContextWindow(access, { id: 'other', label: 'm' })).toBe(4096);
});

test('lists models and streams answers with the Anthropic and Google protocols', async () => {
  server = await TestServer.start(({ path, headers }) => {
    if (path.startsWith('/anthropic/models')) {
      // A number returned by a handler stands for a status, so a request without the right
      // `x-api-key` fails with 401.
      return headers['x-api-key'] === 'k' ? { data: [{ id: 'claude-x', display_name: 'X' }] } : 401;
    }
    if (path === '/anthropic/messages') {
      return events(
        {
          type: 'message_start',
          message: {
            id: '1',
            model: 'm',
            role: 'assistant',
            content: [],
            usage: { input_tokens: 1, output_tokens: 1 },
          },
        },
        { type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } },
        { type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text: 'Hello' } },
        { type: 'content_block_stop', index: 0 },
        {
          type: 'message_delta',
          delta: { stop_reason: 'max_tokens' },
          usage: { output_tokens: 2 },
        },
        { type: 'message_stop' },
      );
    }
    if (path.startsWith('/google/models?')) {
      // The name loses its `models/` prefix to become the id. The second model is left out because
      // it doesn't offer `generateContent`.
      const chat = { name: 'models/gemini-3-pro', displayName: 'Pro', inputTokenLimit: 1_000_000 };
      return {
        models: [
          { ...chat, supportedGenerationMethods: ['generateContent'] },
          { name: 'models/aqa', supportedGenerationMethods: ['generateAnswer'] },
        ],
      };
    }
    const candidates = [{ content: { parts: [{ text: 'Hello' }] }, finishReason: 'STOP' }];
    return events({ candidates });
  });
  const anthropic: ModelServerAccess = {
    url: `${server.url}/anthropic`,
    key: 'k',
    protocol: 'anthropic',
  };
  expect(await listModels(anthropic)).toEqual([{ id: 'claude-x', label: 'X' }]);
  // The protocol's own stop reason `max_tokens` must come out as `length`, the common name in the
  // AI SDK.
  expect(await read(anthropic, 'claude-x')).toMatchObject({ text: 'Hello', end: 'length' });
  expect(server.requests.at(-1)?.body).toMatchObject({ cache_control: { type: 'ephemeral' } });

  // The address ends in `/openai`, but the handler serves `/google/models`, so the native protocol
  // must remove that last part.
  const google: ModelServerAccess = {
    url: `${server.url}/google/openai`,
    key: 'k',
    protocol: 'google',
  };
  expect(await listModels(google)).toEqual([
    { id: 'gemini-3-pro', label: 'Pro', contextWindow: 1_000_000 },
  ]);
  expect(await read(google, 'gemini-3-pro')).toMatchObject({ text: 'Hello', end: 'stop' });
  // Google rejects tool calls of earlier turns without this marker.
  expect(JSON.stringify(server.requests.at(-1)?.body)).toContain(
    'skip_thought_signature_validator',
  );
});

test.each([
  ['https://api.anthropic.com/v1', 'anthropic'],
  ['https://generativelanguage.googleapis.com/v1beta/openai', 'google'],
  ['https://api.anthropic.com.evil.test/v1', 'openai'],
  ['http://127.0.0.1:1234/v1', 'openai'],
])('selects the protocol for %s: %s', (url, protocol) =>
  expect(protocolOf({ url })).toBe(protocol),
);

test('lists only chat models, the newest first', async () => {
  server = await TestServer.start(() => ({
    data: [
      { id: 'gpt-4', created: 1 },
      { id: 'gpt-realtime', created: 9 },
      { id: 'gpt-5', created: 5, context_length: 400_000 },
      { id: 'text-embedding-3', created: 7 },
      { object: 'broken' },
    ],
  }));
  const models = await listModels({ url: server.url });
  // By `created` alone, `gpt-realtime` (9) and `text-embedding-3` (7) would lead the list. They
  // are filtered out, and so is the entry without an id, which must not make the whole listing
  // fail.
  expect(models).toEqual([
    { id: 'gpt-5', label: 'gpt-5', contextWindow: 400_000 },
    { id: 'gpt-4', label: 'gpt-4' },
  ]);
});

test('sends no API key or secret header to the target of a redirect', async () => {
  const other = await TestServer.start(() => ({ data: [] }));
  // A returned URL makes the test server answer with a redirect to it.
  server = await TestServer.start(() => new URL(other.url));
  const access: ModelServerAccess = { url: server.url, key: 'k', headers: { 'x-key': 'h' } };
  await expect(listModels(access)).rejects.toMatchObject({ code: 'server_unreachable' });
  // Listing and answering are tested separately, since both send the key and the extra headers.
  const asked = generateText({ model: createModel(access, 'm', 1000), prompt: 'x', maxRetries: 0 });
  await expect(asked).rejects.toThrow();
  // No request at all may arrive, not even one without the key.
  expect(other.requests).toEqual([]);
  await other.stop();
});

test('replaces half of a surrogate pair at the end of a truncated prompt', async () => {
  server = await TestServer.start(() =>
    events({ choices: [{ delta: {}, finish_reason: 'stop' }] }),
  );
  // The emoji takes two UTF-16 units, so cutting one leaves a lone surrogate, which is not valid
  // Unicode text. The first emoji must stay intact.
  const prompt = 'Whole 🍵, half 🍵'.slice(0, -1);
  await streamText({ model: createModel({ url: server.url }, 'm', 9000), prompt }).consumeStream();
  expect(server.requests.at(-1)?.body.messages).toMatchObject([
    { content: 'Whole 🍵, half \ufffd' },
  ]);
});

test('reads from the model list which inputs, tools and efforts a model supports', async () => {
  const [yes, no] = [{ supported: true }, { supported: false }];
  const hub = { architecture: { input_modalities: ['text'] } };
  const mistral = { completion_chat: true, function_calling: false, vision: true };
  const claude = { image_input: yes, pdf_input: no, effort: { ...yes, low: yes, high: yes } };
  server = await TestServer.start(() => ({
    data: [
      { id: 'hub', ...hub },
      { id: 'mistral', capabilities: mistral },
      { id: 'ocr', capabilities: { completion_chat: false } },
      { id: 'claude', capabilities: claude },
      { id: 'silent' },
    ],
  }));
  const models = await listModels({ url: server.url });
  // `lacks` names what a server rules out. `silent` reports nothing and gets undefined, so missing
  // information doesn't count as a missing feature. `ocr` is dropped because it can't chat.
  expect(models.map(({ id, lacks, efforts }) => [id, lacks, efforts])).toEqual([
    ['hub', ['pictures'], undefined],
    ['mistral', ['tools'], undefined],
    ['claude', ['pdfs'], ['low', 'high']],
    ['silent', undefined, undefined],
  ]);
});

test.each<[ProtocolVariant, string, object]>([
  ['openai', 'any', { reasoning_effort: 'high' }],
  ['deepseek', 'deepseek-v4-pro', { reasoning_effort: 'high' }],
  ['anthropic', 'claude-sonnet-5-5', { output_config: { effort: 'high' } }],
  ['google', 'gemini-4-argon', { generationConfig: { thinkingConfig: { thinkingLevel: 'high' } } }],
  [
    'google',
    'gemini-2.5-flash',
    { generationConfig: { thinkingConfig: { thinkingBudget: 24_576 } } },
  ],
  [
    'responses',
    'gpt-6.1-sol',
    // OpenAI stores nothing, so the response must include the encrypted reasoning.
    { reasoning: { effort: 'high' }, store: false, include: ['reasoning.encrypted_content'] },
  ],
])('sends the reasoning effort in the %s format for %s', async (protocol, name, words) => {
  // The request is all that matters here, so the server refuses it and no answer has to be
  // imitated for each protocol.
  server = await TestServer.start(() => 400);
  const model = createModel({ url: server.url, key: 'k', protocol }, name, 9000);
  // The same option is passed for every protocol, and the model created above has to translate it
  // into the fields of its own format.
  const providerOptions = effortOption('high');
  await streamText({
    model,
    prompt: 'Hi',
    providerOptions,
    maxRetries: 0,
    onError: () => {},
  }).consumeStream();
  expect(server.requests[0]?.body).toMatchObject(words);
});

test('refuses an event with more tool calls than a model makes', async () => {
  const call = { id: 'a', type: 'function', function: { name: 'read', arguments: '{}' } };
  // All these calls fit in one event, so the limit has to apply within a single event and not just
  // to the answer as a whole.
  const tool_calls = Array.from({ length: 20_000 }, (_, index) => ({ index, ...call }));
  const body = events({ choices: [{ delta: { tool_calls } }] });
  const headers = { 'content-type': 'text/event-stream' };
  server = await TestServer.start(() => new Response(body, { headers }));
  const model = createModel({ url: server.url }, 'm', 9000);
  const readAll = async () => {
    for await (const part of streamText({ model, prompt: 'Hello', onError() {} }).fullStream) {
      // The stream reports a failure as a part, so it is thrown here to let `rejects` see it.
      if (part.type === 'error') throw part.error;
    }
  };
  const message = 'The server sent more at once than an answer can hold.';
  // The AI SDK wraps the error, so the message is looked up in `cause`.
  await expect(readAll()).rejects.toMatchObject({ cause: { message } });
});

test('a page of a proxy is not taken for a refused key', async () => {
  const headers = { 'content-type': 'text/html; charset=utf-8' };
  // This function replaces `fetch`, so nothing is sent to the address below.
  const send = async () => new Response('<p>Blocked</p>', { status: 403, headers });
  const listing = listModels({ url: 'http://127.0.0.1:9', key: 'k', fetch: send });
  // Status 403 with a key would normally suggest a refused key. The HTML content type makes it a
  // server failure instead, so the user isn't sent to change a working key.
  await expect(listing).rejects.toMatchObject({ code: 'server_failed' });
});
