/*
 * Translates between Anthropic's Messages protocol and the common shape that the test server
 * records and checks. `read` turns system prompt, messages, tools and effort into a
 * `ModelRequest`, while `stream` and `answer` turn a written reply into events or a single
 * message. A thought makes a round trip: `stream` sends it with a signature, and `readClaude`
 * takes that signature from the next request.
 */
import {
  createToolCall,
  type Fields,
  imagePart,
  type Message,
  recordsIn,
  splitText,
  type TestProtocol,
  textPart,
} from './testProtocol';

/**
 * Content may be a string or a list of blocks. A string becomes one text block, so that callers
 * handle only lists.
 */
const blocksOf = (content: unknown): Fields[] =>
  typeof content === 'string' ? [textPart(content)] : recordsIn(content);

function readClaude({ role, content }: Fields): Message[] {
  const blocks = blocksOf(content);
  const of = (type: string) => blocks.filter((block) => block.type === type);
  if (role === 'assistant') {
    const calls = of('tool_use').map(({ id, name, input }) => createToolCall(id, name, input));
    // Only the first thinking block counts, and its signature is kept instead of its text. This
    // shows whether the client sent the signature back unchanged.
    const [thought] = of('thinking');
    return [
      {
        role: 'assistant',
        content: of('text')
          .map(({ text }) => text)
          .join(''),
        ...(calls.length > 0 && { tool_calls: calls }),
        ...(thought && { reasoning_content: String(thought.signature) }),
      },
    ];
  }
  // This protocol puts tool results into a user message. Each becomes a message of its own with
  // the role `tool`, linked to its call by the ID.
  const results = of('tool_result').map(
    ({ tool_use_id: id, content }): Message => ({
      role: 'tool',
      tool_call_id: String(id),
      content: blocksOf(content)
        .map(({ text }) => text)
        .join(''),
    }),
  );
  // Tool results are skipped because they were read above. A block that is neither text, image nor
  // result is reduced to a placeholder.
  const userParts = blocks.flatMap((block): Fields[] => {
    if (block.type === 'text') return [textPart(block.text)];
    const { media_type: type, data } = (block.source ?? {}) as Fields;
    if (block.type === 'image') return [imagePart(`data:${type};base64,${data}`)];
    return block.type === 'tool_result' ? [] : [textPart('[document]')];
  });
  // Results come before the user's own parts, whatever their order among the blocks. A message
  // that holds only results yields no user message.
  return [...results, ...(userParts.length > 0 ? [{ role: 'user', content: userParts }] : [])];
}

/** Anthropic's Messages protocol. */
export const claude: TestProtocol = {
  read: ({ system, messages, tools, output_config: config, ...body }) => ({
    ...(body as Fields & { model: string }),
    messages: [
      ...(system
        ? [{ role: 'system', content: blocksOf(system).map(({ text }) => textPart(text)) }]
        : []),
      ...recordsIn(messages).flatMap(readClaude),
    ],
    ...(tools
      ? { tools: recordsIn(tools).map((tool) => ({ function: tool as { name: string } })) }
      : {}),
    ...(config ? { reasoning_effort: String((config as Fields).effort) } : {}),
  }),
  stream({ text, thought, calls = [], finish }, { read, known, written }) {
    // Leaves the block open. The text block is closed only in `end`, so a reply that breaks off
    // after its words leaves it unfinished.
    const block = (index: number, start: Fields, deltas: Fields[]) => [
      { type: 'content_block_start', index, content_block: start },
      ...deltas.map((delta) => ({ type: 'content_block_delta', index, delta })),
    ];
    const end = (index: number) => ({ type: 'content_block_stop', index });
    // The input is split into three counts: with 100 tokens read and 40 known, they are 3, 40 and
    // 57. The maximum prevents a negative count when nearly all tokens are known.
    const usage = {
      input_tokens: 3,
      cache_read_input_tokens: known,
      cache_creation_input_tokens: Math.max(0, read - known - 3),
      output_tokens: written,
    };
    const message = { id: 'one', model: 'm', role: 'assistant', content: [], usage };
    const textDeltas = splitText(text).map((text) => ({ type: 'text_delta', text }));
    return {
      words: [
        { type: 'message_start', message },
        ...(thought
          ? [
              ...block(0, { type: 'thinking', thinking: '' }, [
                { type: 'thinking_delta', thinking: thought },
                { type: 'signature_delta', signature: `sealed:${thought}` },
              ]),
              end(0),
            ]
          : []),
        ...(text ? block(1, textPart(''), textDeltas) : []),
      ],
      end: [
        ...(text ? [end(1)] : []),
        ...calls.flatMap(({ name, arguments: input }, index) => {
          const use = { type: 'tool_use', id: `toolu_${index}`, name, input: {} };
          // Index 0 belongs to the thought and 1 to the text, so calls start at 2, even if the
          // reply has neither.
          const at = index + 2;
          return [...block(at, use, [{ type: 'input_json_delta', partial_json: input }]), end(at)];
        }),
        {
          type: 'message_delta',
          delta: { stop_reason: finish ?? (calls.length > 0 ? 'tool_use' : 'end_turn') },
          usage,
        },
        { type: 'message_stop' },
      ],
    };
  },
  // Reports all input tokens as one count, without the split into cached and new ones that
  // `stream` makes.
  answer: (text, { read, written }) => ({
    type: 'message',
    id: 'one',
    model: 'm',
    role: 'assistant',
    content: [textPart(text)],
    stop_reason: 'end_turn',
    usage: { input_tokens: read, output_tokens: written },
  }),
};
