/*
 * Checks that `readTokenUsage` returns the same counts whichever protocol reported them. A test
 * server answers with the event stream of the case, the AI SDK parses it through a model from
 * `createModel`, and the resulting usage is read. The field names of each provider therefore pass
 * through the real parser. The last value of a case is the expected `keptInput`: 200 where the
 * response reports cache writes, otherwise 0.
 */
import { streamText } from 'ai';
import { afterEach, expect, test } from 'vitest';
import { createModel } from './modelServer';
import type { ProtocolVariant } from './protocols';
import { TestServer } from './testServer';
import { readTokenUsage } from './tokenUsage';

let maker: TestServer;
afterEach(() => maker.stop());

/**
 * Writes each part as a server-sent event; the blank line ends the event.
 */
const events = (...parts: object[]) =>
  parts.map((part) => `data: ${JSON.stringify(part)}\n\n`).join('');
/**
 * The usage follows in a chunk of its own, whose `choices` are empty.
 */
const chat = (usage: object) =>
  events(
    { choices: [{ index: 0, delta: { content: 'Yes' }, finish_reason: 'stop' }] },
    { choices: [], usage },
  );

/**
 * Every case reports 1,000 input tokens, 700 of them cached, and 60 output tokens, 50 of them
 * reasoning.
 */
test.each<[string, ProtocolVariant, string, number]>([
  [
    'OpenAI',
    'responses',
    events(
      { type: 'response.created', response: { id: '1', created_at: 1, model: 'm' } },
      {
        type: 'response.completed',
        response: {
          usage: {
            input_tokens: 1000,
            input_tokens_details: { cached_tokens: 700, cache_write_tokens: 200 },
            output_tokens: 60,
            output_tokens_details: { reasoning_tokens: 50 },
          },
        },
      },
    ),
    200,
  ],
  [
    'Anthropic',
    'anthropic',
    events(
      {
        type: 'message_start',
        message: {
          id: '1',
          model: 'm',
          role: 'assistant',
          content: [],
          usage: {
            input_tokens: 100,
            cache_read_input_tokens: 700,
            cache_creation_input_tokens: 200,
            output_tokens: 1,
          },
        },
      },
      {
        type: 'message_delta',
        delta: { stop_reason: 'end_turn' },
        usage: { output_tokens: 60 },
      },
      { type: 'message_stop' },
    ),
    200,
  ],
  [
    'Google',
    'google',
    events({
      candidates: [{ content: { parts: [{ text: 'Yes' }] }, finishReason: 'STOP' }],
      usageMetadata: {
        promptTokenCount: 1000,
        cachedContentTokenCount: 700,
        candidatesTokenCount: 10,
        thoughtsTokenCount: 50,
        totalTokenCount: 1060,
      },
    }),
    0,
  ],
  [
    'DeepSeek',
    'deepseek',
    chat({
      prompt_tokens: 1000,
      prompt_cache_hit_tokens: 700,
      completion_tokens: 60,
      total_tokens: 1060,
    }),
    0,
  ],
  [
    'Mistral',
    'mistral',
    chat({
      prompt_tokens: 1000,
      num_cached_tokens: 700,
      completion_tokens: 60,
      total_tokens: 1060,
    }),
    0,
  ],
  [
    'xAI',
    'openai',
    chat({
      prompt_tokens: 1000,
      prompt_tokens_details: { cached_tokens: 700 },
      completion_tokens: 10,
      completion_tokens_details: { reasoning_tokens: 50 },
      total_tokens: 1060,
    }),
    0,
  ],
])('reads the token usage from a response of %s', async (_, protocol, answer, keptInput) => {
  // The handler ignores the request, so the prompt has no influence on the counts.
  maker = await TestServer.start(() => answer);
  const model = createModel({ url: maker.url, key: 'k', protocol }, 'gpt-6', 9000);
  // The text itself is not needed; `usage` is a promise that resolves when the response has ended.
  const { usage } = streamText({ model, prompt: 'Is it so?' });
  // The providers reach these sums in different ways. Anthropic reports 100 new, 700 cached and
  // 200 written input tokens, together 1,000. The xAI case reports only 10 completion tokens, so
  // its output comes from the total: 1,060 - 1,000 = 60.
  const counted = { input: 1000, cachedInput: 700, keptInput, output: 60 };
  expect(readTokenUsage(await usage)).toEqual(counted);
});
