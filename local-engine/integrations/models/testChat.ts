/*
 * Lets the test server speak Chat Completions. Requests pass through unchanged, because
 * `ModelRequest` already has the shape of this protocol. Replies become a list of chunks or a
 * single answer. `stream` separates the words from the end, so that the server can fall silent,
 * fail or break off between them.
 */
import type { ModelRequest } from './testModel';
import { callId, type Fields, splitText, type TestProtocol } from './testProtocol';

/** The Chat Completions protocol, which most servers support. */
export const chat: TestProtocol = {
  read: (body) => body as unknown as ModelRequest,
  stream({ text, thought, calls = [], finish, usage }, { read, known, written }) {
    const createChunk = (delta: Fields, finish: string | null = null) => ({
      id: 'one',
      model: 'small',
      choices: [{ index: 0, delta, finish_reason: finish }],
    });
    // Without a `usage` in the reply, the counted tokens are reported: 100 read and 20 written
    // give a total of 120. Null omits the last chunk below.
    const used = usage ?? {
      prompt_tokens: read,
      completion_tokens: written,
      total_tokens: read + written,
      prompt_tokens_details: { cached_tokens: known },
    };
    return {
      words: [
        ...(thought ? [createChunk({ reasoning_content: thought })] : []),
        ...splitText(text).map((content) => createChunk({ content })),
      ],
      end: [
        ...calls.flatMap(({ name, arguments: text }, index) => {
          // The ID and name come first with empty arguments, and the arguments follow with only
          // the index to match them.
          const call = { index, id: callId(name, index), type: 'function' };
          return [
            createChunk({ tool_calls: [{ ...call, function: { name, arguments: '' } }] }),
            createChunk({ tool_calls: [{ index, function: { arguments: text } }] }),
          ];
        }),
        createChunk({}, finish ?? (calls.length > 0 ? 'tool_calls' : 'stop')),
        ...(usage === null ? [] : [{ choices: [], usage: used }]),
      ],
    };
  },
  answer: (text) => ({
    choices: [{ index: 0, message: { role: 'assistant', content: text }, finish_reason: 'stop' }],
  }),
};
