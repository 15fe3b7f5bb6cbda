import { createServer } from 'node:http';

const toolName = 'read';

/** Formats a reply of the model as the events of a chat completion. */
function formatReply({ text = 'Done.', calls = [] }) {
  const tool_calls = calls.map(({ name, input }, index) => ({
    ...{ index, id: `call${index}`, type: 'function' },
    function: { name, arguments: JSON.stringify(input) },
  }));
  const delta = calls.length > 0 ? { tool_calls } : { content: text };
  const finish_reason = calls.length > 0 ? 'tool_calls' : 'stop';
  const event = { id: 'one', model: 'large', choices: [{ index: 0, delta, finish_reason }] };
  return `data: ${JSON.stringify(event)}\n\ndata: [DONE]\n\n`;
}

/**
 * Starts a server that is a model, an MCP server, GitHub and a website in one. The fields of the
 * result decide what each of them sends.
 */
export async function startOutsideServices() {
  const services = {
    url: '',
    /** The next replies of the model. A function gets the names of the tools. */
    replies: [],
    models: [{ id: 'large' }],
    /** The schema of the MCP server's only tool, and what the tool returns. */
    schema: { type: 'object' },
    toolResult: 'Done.',
    issues: [],
    page: '',
    stop: () => server.close(),
  };
  const mcpResults = {
    initialize: ({ protocolVersion }) => ({
      protocolVersion,
      capabilities: { tools: {} },
      serverInfo: { name: 'outside', version: '1' },
    }),
    'tools/list': () => ({
      tools: [
        { name: toolName, inputSchema: services.schema, annotations: { readOnlyHint: true } },
      ],
    }),
    'tools/call': () => ({ content: [{ type: 'text', text: services.toolResult }] }),
  };
  const answers = {
    '/v1/models': () => JSON.stringify({ data: services.models }),
    '/v1/chat/completions': ({ stream, tools = [] }) => {
      const message = { role: 'assistant', content: 'Yes' };
      if (!stream) return JSON.stringify({ choices: [{ message, finish_reason: 'stop' }] });
      const reply = services.replies.shift() ?? {};
      const names = tools.map((tool) => tool.function.name);
      return formatReply(typeof reply === 'function' ? reply(names) : reply);
    },
    '/mcp': ({ id, method, params }) => {
      const result = mcpResults[method]?.(params);
      return result && JSON.stringify({ jsonrpc: '2.0', id, result });
    },
    '/user': () => JSON.stringify({ login: 'ada' }),
    '/issues': () => JSON.stringify(services.issues),
    '/page': () => services.page,
  };
  const server = createServer(async (request, response) => {
    let body = '';
    for await (const piece of request) body += piece;
    const answer = answers[request.url]?.(JSON.parse(body || '{}'));
    const type = { '/v1/chat/completions': 'text/event-stream', '/page': 'text/html' }[request.url];
    response.writeHead(answer ? 200 : 202, { 'content-type': type ?? 'application/json' });
    response.end(answer);
  });
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve));
  services.url = `http://127.0.0.1:${server.address().port}`;
  return services;
}
