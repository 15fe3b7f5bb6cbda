/*
 * Lets a client that speaks Chat Completions use Ollama's `/api/chat` through a replacement for
 * `fetch`. A request is parsed, rebuilt with the context window and sent with the given `send`.
 * The answer comes back as an error, a single JSON body or a stream of events, and the last two
 * share the same helpers for messages, usage and finish reason. State lives only within one
 * conversion: the tool names of a request, and the unfinished line and call count of a stream.
 */
import { asFields, asRecords, type Fields } from '../../base/http/input';
import { newId } from '../../base/ids';

/**
 * Ollama's OpenAI-compatible API ignores the requested context window and silently drops
 * everything beyond a few thousand tokens. Its native API accepts the size, so requests and
 * responses are translated.
 */

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/**
 * Content that is neither text nor a list, such as null beside tool calls, becomes an empty
 * string. Images travel apart from the text as bare base64: `data:image/png;base64,AAAA` yields
 * `AAAA`, and a URL without that marker yields no image.
 */
function toOllamaContent(content: unknown): Fields {
  if (!Array.isArray(content)) return { content: textOf(content) };
  const parts = asRecords(content);
  const images = parts.flatMap(({ image_url: image }) => {
    const [, data] = textOf(asFields(image).url).split(';base64,');
    return data ?? [];
  });
  const text = parts.flatMap((part) => textOf(part.text) || []).join('\n');
  return { content: text, ...(images.length > 0 && { images }) };
}

/**
 * A tool result refers to its call by ID, but Ollama expects the name of the tool. The names are
 * collected on the way through the list, so a call has to precede its result. Arguments change
 * from JSON text to an object, with empty text read as `{}`; malformed text throws and the request
 * is not sent.
 */
function toOllamaMessages(messages: Fields[]): Fields[] {
  const toolNames = new Map<unknown, unknown>();
  return messages.map((message) => {
    const { role, content, tool_calls: calls, tool_call_id: callId } = message;
    const thinking = textOf(message.reasoning_content);
    const written = { role, ...toOllamaContent(content), ...(thinking && { thinking }) };
    if (role === 'tool') return { ...written, tool_name: toolNames.get(callId) };
    if (!calls) return written;
    const called = asRecords(calls).map(({ id, function: call }) => {
      const { name, arguments: text } = asFields(call);
      toolNames.set(id, name);
      return { function: { name, arguments: JSON.parse(textOf(text) || '{}') } };
    });
    return { ...written, tool_calls: called };
  });
}

/**
 * Request fields not named here do not reach the server. `stream` is always written out, because
 * Ollama streams if it is absent.
 */
function toOllamaRequest(request: Fields, window: number): Fields {
  const { model, stream, messages, tools, reasoning_effort: effort } = request;
  return {
    model,
    stream: stream === true,
    messages: toOllamaMessages(asRecords(messages)),
    ...(tools !== undefined && { tools }),
    ...(effort !== undefined && { think: effort }),
    options: { num_ctx: window },
    // Ollama then reports a conversation that is too long, instead of silently dropping its
    // beginning.
    truncate: false,
  };
}

/**
 * Clients join the pieces of a streamed call by `index`, so numbering must continue across lines:
 * after two calls in earlier lines, `firstCall` is 2 and the next call gets index 2. The new ID is
 * what a later tool result refers to.
 */
function fromOllamaMessage(
  { content, thinking, tool_calls: calls }: Fields,
  firstCall: number,
): Fields {
  const called = asRecords(calls).map(({ function: call }, position) => {
    const { name, arguments: input } = asFields(call);
    const index = firstCall + position;
    const written = { name, arguments: JSON.stringify(input ?? {}) };
    return { index, id: newId(), type: 'function', function: written };
  });
  return {
    role: 'assistant',
    ...(textOf(content) && { content }),
    ...(textOf(thinking) && { reasoning_content: thinking }),
    ...(called.length > 0 && { tool_calls: called }),
  };
}

function fromOllamaUsage({ prompt_eval_count: read, eval_count: written }: Fields): Fields {
  const [prompt, completion] = [Number(read) || 0, Number(written) || 0];
  const total = prompt + completion;
  return { prompt_tokens: prompt, completion_tokens: completion, total_tokens: total };
}

/**
 * Calls take precedence over the reported reason, so `stop` after one call becomes `tool_calls`.
 * Other reasons, such as `length`, pass through unchanged.
 */
function finishReasonOf({ done, done_reason: reason }: Fields, calls: number): string | null {
  if (done !== true) return null;
  return calls > 0 ? 'tool_calls' : textOf(reason) || 'stop';
}

/** Servers that imitate Ollama nest the message one level deeper. */
const errorMessageOf = (error: unknown): string => textOf(error) || textOf(asFields(error).message);

/** Translates the lines of a streamed response into Chat Completions events. */
function translateStream(): TransformStream<string, string> {
  let [rest, calls] = ['', 0];
  const readLine = (line: string): string => {
    const answer = asFields(JSON.parse(line));
    // The status of the response has already been sent by now, so an error in the middle of a
    // stream can only be passed on as an event.
    if (answer.error) {
      return `data: ${JSON.stringify({ error: { message: errorMessageOf(answer.error) } })}\n\n`;
    }
    const delta = fromOllamaMessage(asFields(answer.message), calls);
    // The delta needs the count before this line, the finish reason the count including it. The
    // last line may contain no call itself and must still report those of earlier lines.
    calls += asRecords(delta.tool_calls).length;
    const choices = [{ index: 0, delta, finish_reason: finishReasonOf(answer, calls) }];
    const usage = answer.done === true && { usage: fromOllamaUsage(answer) };
    return `data: ${JSON.stringify({ model: answer.model, choices, ...usage })}\n\n`;
  };
  return new TransformStream({
    transform(text, controller) {
      const lines = (rest + text).split('\n');
      // A chunk can end in the middle of a line, so the last piece waits for the next chunk. It is
      // empty if the chunk ended with a line break.
      rest = lines.pop() ?? '';
      for (const line of lines) if (line.trim()) controller.enqueue(readLine(line));
    },
    flush(controller) {
      // The last line may lack a line break and would otherwise be lost. It has to come before
      // `[DONE]`, which ends the stream for the client.
      if (rest.trim()) controller.enqueue(readLine(rest));
      controller.enqueue('data: [DONE]\n\n');
    },
  });
}

/** Returns the base URL of the native API: that of the OpenAI-compatible one without `/v1`. */
export const nativeApiUrl = (url: string): string => url.replace(/\/+$/, '').replace(/\/v1$/, '');

/** Returns a `fetch` that sends Chat Completions requests through Ollama's native API. */
export const createOllamaFetch =
  (url: string, window: number, send: typeof fetch): typeof fetch =>
  async (_address, init) => {
    const request = asFields(JSON.parse(textOf(init?.body)));
    const response = await send(`${nativeApiUrl(url)}/api/chat`, {
      ...init,
      body: JSON.stringify(toOllamaRequest(request, window)),
    });
    const { status } = response;
    if (!response.ok) {
      // An error body that is not JSON leaves no message, so the client gets the status instead,
      // such as `HTTP 502`.
      const { error } = asFields(await response.json().catch(() => null));
      return Response.json(
        { error: { message: errorMessageOf(error) || `HTTP ${status}` } },
        { status },
      );
    }
    if (!request.stream) {
      const body = asFields(await response.json());
      const message = fromOllamaMessage(asFields(body.message), 0);
      const finish = finishReasonOf(body, asRecords(message.tool_calls).length);
      const choices = [{ index: 0, message, finish_reason: finish }];
      return Response.json({ model: body.model, choices, usage: fromOllamaUsage(body) });
    }
    // Decoding as a stream keeps characters intact whose bytes are split between two chunks.
    const stream = response.body
      ?.pipeThrough(new TextDecoderStream())
      .pipeThrough(translateStream())
      .pipeThrough(new TextEncoderStream());
    return new Response(stream, { headers: { 'content-type': 'text/event-stream' } });
  };
