/*
 * Puts a written reply into the chunks of a chat completion. The caller sends `words` first and
 * leaves out `end` when the reply is cut or silent, so calls, finish reason and usage never arrive
 * then.
 */
import type { Asked } from './testModel';
import { callId, type Fields, piecesOf, type TestProtocol } from './testWire';

/** The common protocol. */
export const chat: TestProtocol = {
  read: (body) => body as unknown as Asked,
  stream({ text, thought, calls = [], finish, usage }, { read, known, written }) {
    const say = (delta: Fields, finish: string | null = null) => ({
      id: 'one',
      model: 'small',
      choices: [{ index: 0, delta, finish_reason: finish }],
    });
    // Without a written usage the counts serve: 100 read and 20 written give a total of 120. With
    // null the usage chunk is left out at the end.
    const used = usage ?? {
      prompt_tokens: read,
      completion_tokens: written,
      total_tokens: read + written,
      prompt_tokens_details: { cached_tokens: known },
    };
    return {
      words: [
        ...(thought ? [say({ reasoning_content: thought })] : []),
        ...piecesOf(text).map((content) => say({ content })),
      ],
      end: [
        ...calls.flatMap(({ name, arguments: text }, index) => {
          // Only the first chunk of a call bears id and name; the arguments follow in a second
          // one, joined to it by `index`.
          const call = { index, id: callId(name, index), type: 'function' };
          return [
            say({ tool_calls: [{ ...call, function: { name, arguments: '' } }] }),
            say({ tool_calls: [{ index, function: { arguments: text } }] }),
          ];
        }),
        say({}, finish ?? (calls.length > 0 ? 'tool_calls' : 'stop')),
        ...(usage === null ? [] : [{ choices: [], usage: used }]),
      ],
    };
  },
  answer: (text) => ({
    choices: [{ index: 0, message: { role: 'assistant', content: text }, finish_reason: 'stop' }],
  }),
};
