/*
 * Translates between Gemini's protocol and the common shape that the test server records and
 * checks. `read` collects the system prompt, functions and effort from their nested places and
 * leaves the conversation to `readGemini`. `stream` and `answer` wrap a written reply in
 * candidates. The signature that `stream` attaches to a call comes back as `reasoning_content`
 * when the next request is read.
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

/** Gemini's function calls have no IDs, so results are matched by their order. */
function readGemini(contents: Fields[]): Message[] {
  // Both counters run through the whole conversation and must not restart with each message. If
  // one turn makes two calls and a later one makes a third, they get 0, 1 and 2, and so do their
  // results, provided that these arrive in the order of the calls.
  let [calls, results] = [0, 0];
  return contents.flatMap(({ role, parts }): Message[] => {
    const all = recordsIn(parts);
    const functionCalls = all.flatMap(({ functionCall: call }) => (call ? [call as Fields] : []));
    const functionResponses = all.flatMap(({ functionResponse: one }) =>
      one ? [one as Fields] : [],
    );
    // Thoughts are text parts too, marked by a flag. Without this filter they would end up in the
    // content of the answer.
    const texts = all.filter(({ text, thought }) => text && !thought);
    if (role === 'model') {
      // Looks at all parts, since a signature can sit on a function call. Parts without one add
      // nothing.
      const thoughts = all.flatMap(({ thoughtSignature }) => thoughtSignature ?? []);
      return [
        {
          role: 'assistant',
          content: texts.map(({ text }) => text).join(''),
          ...(functionCalls.length > 0 && {
            tool_calls: functionCalls.map(({ name, args }) =>
              createToolCall(calls++, name, args ?? {}),
            ),
          }),
          ...(thoughts.length > 0 && { reasoning_content: thoughts.join() }),
        },
      ];
    }
    // Function responses match neither case and add nothing here, because they become messages of
    // their own below.
    const userParts = all.flatMap(({ text, inlineData: picture }): Fields[] => {
      const { mimeType, data } = (picture ?? {}) as Fields;
      return picture
        ? [imagePart(`data:${mimeType};base64,${data}`)]
        : text
          ? [textPart(text)]
          : [];
    });
    return [
      ...functionResponses.map(({ response }) => ({
        role: 'tool',
        tool_call_id: String(results++),
        content: JSON.stringify(response),
      })),
      ...(userParts.length > 0 ? [{ role: 'user', content: userParts }] : []),
    ];
  });
}

/** Google's protocol for Gemini. */
export const gemini: TestProtocol = {
  // The server adds the name of the model from the URL before it calls this. Of
  // `generationConfig`, only the thinking level is kept.
  read: ({ systemInstruction: system, contents, tools, generationConfig: config, ...body }) => {
    const { parts } = (system ?? {}) as Fields;
    const { thinkingConfig: thinking } = (config ?? {}) as Fields;
    // Each entry of `tools` holds a list of functions, so the lists are joined into one.
    const declared = recordsIn(tools).flatMap(({ functionDeclarations: all }) => recordsIn(all));
    // Each level of the nested settings may be absent and then counts as empty, which leaves the
    // effort out of the result.
    const { thinkingLevel: effort } = (thinking ?? {}) as Fields;
    return {
      ...(body as Fields & { model: string }),
      messages: [
        ...(system
          ? [{ role: 'system', content: recordsIn(parts).map(({ text }) => textPart(text)) }]
          : []),
        ...readGemini(recordsIn(contents)),
      ],
      ...(tools ? { tools: declared.map((tool) => ({ function: tool as { name: string } })) } : {}),
      ...(effort ? { reasoning_effort: String(effort) } : {}),
    };
  },
  stream({ text, thought, calls = [], finish }, { read, known, written }) {
    const createChunk = (part: Fields) => ({
      candidates: [{ content: { role: 'model', parts: [part] } }],
    });
    // A call is sent whole, with its arguments as an object, so they must be valid JSON in the
    // reply. Only the first of several calls carries the signature. The finish reason is `STOP`
    // even after calls, unless the reply names another.
    return {
      words: [
        ...(thought ? [createChunk({ text: thought, thought: true })] : []),
        ...splitText(text).map((text) => createChunk({ text })),
      ],
      end: [
        ...calls.map(({ name, arguments: input }, index) =>
          createChunk({
            functionCall: { name, args: JSON.parse(input) },
            ...(index === 0 && { thoughtSignature: `sealed:${thought}` }),
          }),
        ),
        {
          candidates: [{ content: { parts: [] }, finishReason: finish ?? 'STOP' }],
          usageMetadata: {
            promptTokenCount: read,
            cachedContentTokenCount: known,
            candidatesTokenCount: written,
            totalTokenCount: read + written,
          },
        },
      ],
    };
  },
  // Reports neither cached tokens nor a total, unlike the last chunk of `stream`.
  answer: (text, { read, written }) => ({
    candidates: [{ content: { role: 'model', parts: [{ text }] }, finishReason: 'STOP' }],
    usageMetadata: { promptTokenCount: read, candidatesTokenCount: written },
  }),
};
