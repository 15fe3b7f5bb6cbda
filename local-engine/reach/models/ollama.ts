import { asFields, type Fields, recordsIn } from '../../base/http/input';
import { newId } from '../../base/ids';

/**
 * Ollama also speaks the protocol that every other server does. There it ignores how much of a
 * conversation a model shall read, takes a few thousand tokens and drops the rest without a word.
 * Its own one takes the wish, so a request is rewritten on its way there, and the answer on its
 * way back.
 */

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

function writeContent(content: unknown): Fields {
  if (!Array.isArray(content)) return { content: textOf(content) };
  const parts = recordsIn(content);
  const images = parts.flatMap(({ image_url: image }) => {
    const [, data] = textOf(asFields(image).url).split(';base64,');
    return data ?? [];
  });
  const text = parts.flatMap((part) => textOf(part.text) || []).join('\n');
  return { content: text, ...(images.length > 0 && { images }) };
}

function writeMessages(messages: Fields[]): Fields[] {
  const toolNames = new Map<unknown, unknown>();
  return messages.map((message) => {
    const { role, content, tool_calls: calls, tool_call_id: callId } = message;
    const thinking = textOf(message.reasoning_content);
    const written = { role, ...writeContent(content), ...(thinking && { thinking }) };
    if (role === 'tool') return { ...written, tool_name: toolNames.get(callId) };
    if (!calls) return written;
    const called = recordsIn(calls).map(({ id, function: call }) => {
      const { name, arguments: text } = asFields(call);
      toolNames.set(id, name);
      return { function: { name, arguments: JSON.parse(textOf(text) || '{}') } };
    });
    return { ...written, tool_calls: called };
  });
}

function writeRequest(request: Fields, window: number): Fields {
  const { model, stream, messages, tools, reasoning_effort: effort } = request;
  return {
    model,
    stream: stream === true,
    messages: writeMessages(recordsIn(messages)),
    ...(tools !== undefined && { tools }),
    ...(effort !== undefined && { think: effort }),
    options: { num_ctx: window },
    // Rather an error than a conversation without its beginning.
    truncate: false,
  };
}

function readMessage({ content, thinking, tool_calls: calls }: Fields, firstCall: number): Fields {
  const called = recordsIn(calls).map(({ function: call }, place) => {
    const { name, arguments: input } = asFields(call);
    const index = firstCall + place;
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

function readUsage({ prompt_eval_count: read, eval_count: written }: Fields): Fields {
  const [prompt, completion] = [Number(read) || 0, Number(written) || 0];
  const total = prompt + completion;
  return { prompt_tokens: prompt, completion_tokens: completion, total_tokens: total };
}

function endOf({ done, done_reason: reason }: Fields, calls: number): string | null {
  if (done !== true) return null;
  return calls > 0 ? 'tool_calls' : textOf(reason) || 'stop';
}

/** Programs that only speak like Ollama put their reason one level deeper. */
const reasonOf = (error: unknown): string => textOf(error) || textOf(asFields(error).message);

/** Rewrites the lines of an answer as they come. */
function readStream(): TransformStream<string, string> {
  let [rest, calls] = ['', 0];
  const readLine = (line: string): string => {
    const answer = asFields(JSON.parse(line));
    if (answer.error) {
      return `data: ${JSON.stringify({ error: { message: reasonOf(answer.error) } })}\n\n`;
    }
    const delta = readMessage(asFields(answer.message), calls);
    calls += recordsIn(delta.tool_calls).length;
    const choices = [{ index: 0, delta, finish_reason: endOf(answer, calls) }];
    const usage = answer.done === true && { usage: readUsage(answer) };
    return `data: ${JSON.stringify({ model: answer.model, choices, ...usage })}\n\n`;
  };
  return new TransformStream({
    transform(text, controller) {
      const lines = (rest + text).split('\n');
      rest = lines.pop() ?? '';
      for (const line of lines) if (line.trim()) controller.enqueue(readLine(line));
    },
    flush(controller) {
      if (rest.trim()) controller.enqueue(readLine(rest));
      controller.enqueue('data: [DONE]\n\n');
    },
  });
}

/** Where Ollama's own calls lie, beside those that it shares with others. */
export const ownAddress = (url: string): string => url.replace(/\/+$/, '').replace(/\/v1$/, '');

/** Sends what is meant for the common protocol in Ollama's own. */
export const askOllama =
  (url: string, window: number, send: typeof fetch): typeof fetch =>
  async (_address, init) => {
    const request = asFields(JSON.parse(textOf(init?.body)));
    const answer = await send(`${ownAddress(url)}/api/chat`, {
      ...init,
      body: JSON.stringify(writeRequest(request, window)),
    });
    const { status } = answer;
    if (!answer.ok) {
      const { error } = asFields(await answer.json().catch(() => null));
      return Response.json({ error: { message: reasonOf(error) || `HTTP ${status}` } }, { status });
    }
    if (!request.stream) {
      const body = asFields(await answer.json());
      const message = readMessage(asFields(body.message), 0);
      const finish = endOf(body, recordsIn(message.tool_calls).length);
      const choices = [{ index: 0, message, finish_reason: finish }];
      return Response.json({ model: body.model, choices, usage: readUsage(body) });
    }
    const stream = answer.body
      ?.pipeThrough(new TextDecoderStream())
      .pipeThrough(readStream())
      .pipeThrough(new TextEncoderStream());
    return new Response(stream, { headers: { 'content-type': 'text/event-stream' } });
  };
