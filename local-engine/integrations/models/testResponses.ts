/*
 * Translates between the Responses protocol and the Chat Completions format that the tests use. A
 * request arrives as a flat list of items, so `read` turns each item into a message and then
 * merges neighbouring assistant messages into one turn. In the other direction, `stream` and
 * `answer` build events or a whole response from a reply. Streamed output has fixed positions:
 * reasoning at 0, text at 1 and tool calls from 2 on.
 */
import {
  callId,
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
 * Merges the parts of an answer into one message. In this protocol, text, reasoning and tool
 * calls are separate items.
 */
function mergeAssistantMessages(messages: Message[]): Message[] {
  // Messages are copied when they are added, because a later assistant message is merged by
  // writing to the last entry. Without the copy, this would change the caller's messages.
  // Reasoning, text and a call in a row become one message, while a tool result in between starts
  // a new one.
  const joined: Message[] = [];
  for (const message of messages) {
    const last = joined.at(-1);
    if (last?.role !== 'assistant' || message.role !== 'assistant') joined.push({ ...message });
    else {
      const calls = [...(last.tool_calls ?? []), ...(message.tool_calls ?? [])];
      const thought = [last.reasoning_content, message.reasoning_content].filter(Boolean).join('');
      last.content = [last.content, message.content].filter(Boolean).join('');
      if (calls.length > 0) last.tool_calls = calls;
      if (thought) last.reasoning_content = thought;
    }
  }
  return joined;
}

function readItem(item: Fields): Message {
  const { type, role, content } = item;
  // The encrypted content is kept as it is, so the `sealed:` prefix that `stream` adds is still
  // there when the reasoning is sent back, and `findWrongThought` looks for it.
  if (type === 'reasoning') {
    return { role: 'assistant', content: '', reasoning_content: String(item.encrypted_content) };
  }
  if (type === 'function_call') {
    const { call_id: id, name, arguments: input } = item;
    return { role: 'assistant', content: '', tool_calls: [createToolCall(id, name, input)] };
  }
  if (type === 'function_call_output') {
    return { role: 'tool', content: item.output, tool_call_id: String(item.call_id) };
  }
  // A part without text, such as a file, is represented by its filename.
  const parts = recordsIn(content).map((part) =>
    part.type === 'input_image' ? imagePart(part.image_url) : textPart(part.text ?? part.filename),
  );
  // Assistant text must be a string, because merging joins the contents as strings. Other roles
  // keep their list of parts, which may include images.
  const assistantText = role === 'assistant' ? parts.map((part) => part.text).join('') : parts;
  return { role: String(role), content: typeof content === 'string' ? content : assistantText };
}

/** OpenAI's Responses protocol. */
export const responses: TestProtocol = {
  // Tools are flat in this protocol, so each one is wrapped in `function`. Without tools the field
  // is left out, as `findRequestError` checks whether it is there.
  read: ({ input, tools, reasoning, ...body }) => ({
    ...(body as Fields & { model: string }),
    messages: mergeAssistantMessages(recordsIn(input).map(readItem)).map((one) =>
      one.role === 'developer' ? { ...one, role: 'system' } : one,
    ),
    ...(tools
      ? { tools: recordsIn(tools).map((tool) => ({ function: tool as { name: string } })) }
      : {}),
    ...(reasoning ? { reasoning_effort: String((reasoning as Fields).effort) } : {}),
  }),
  stream({ text, thought, calls = [], finish }, { read, known, written }) {
    const item = (kind: string, output_index: number, item: Fields) => ({
      type: `response.output_item.${kind}`,
      output_index,
      item,
    });
    // Each stream gets its own reasoning ID, while the message ID is constant.
    const id = `rs_${Math.random().toString(36).slice(2)}`;
    const thinking = { type: 'reasoning', id, summary: [], encrypted_content: `sealed:${thought}` };
    const message = { type: 'message', id: 'msg_1', role: 'assistant', content: [] };
    // A missing finish reason counts as a normal stop. With 'length', for example, the last event
    // is `response.incomplete` and has 'length' as its reason.
    const isCut = finish !== undefined && finish !== 'stop';
    return {
      words: [
        { type: 'response.created', response: { id: 'one', created_at: 1, model: 'm' } },
        ...(thought ? [item('added', 0, thinking), item('done', 0, thinking)] : []),
        ...(text ? [item('added', 1, message)] : []),
        ...splitText(text).map((delta) => ({
          type: 'response.output_text.delta',
          item_id: 'msg_1',
          output_index: 1,
          content_index: 0,
          delta,
        })),
      ],
      end: [
        ...(text ? [item('done', 1, message)] : []),
        ...calls.flatMap(({ name, arguments: input }, index) => {
          // `id` links the argument events to their item, while `call_id` is what a tool result
          // refers to. The first call of `search` has `fc_0` and `call-search-0`.
          const call = {
            type: 'function_call',
            id: `fc_${index}`,
            call_id: callId(name, index),
            name,
          };
          // The first call is at 2 even if there is no reasoning or text, so positions never
          // collide.
          const at = index + 2;
          return [
            item('added', at, { ...call, arguments: '' }),
            {
              type: 'response.function_call_arguments.delta',
              item_id: call.id,
              output_index: at,
              delta: input,
            },
            item('done', at, { ...call, arguments: input, status: 'completed' }),
          ];
        }),
        {
          type: isCut ? 'response.incomplete' : 'response.completed',
          response: {
            incomplete_details: isCut ? { reason: finish } : null,
            usage: {
              input_tokens: read,
              input_tokens_details: { cached_tokens: known, cache_write_tokens: read - known },
              output_tokens: written,
            },
          },
        },
      ],
    };
  },
  answer: (text, { read, written }) => ({
    id: 'one',
    created_at: 1,
    model: 'm',
    output: [
      {
        type: 'message',
        id: 'msg_1',
        role: 'assistant',
        content: [{ type: 'output_text', text, annotations: [] }],
      },
    ],
    usage: { input_tokens: read, output_tokens: written },
  }),
};
