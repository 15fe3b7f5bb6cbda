// Stands in for the program that reads from a web API. The API accepts only the key "right".
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';

const properties = { id: { type: 'string' } };
const tools = [
  { name: 'get_deal', inputSchema: { type: 'object', properties, required: ['id'] } },
  { name: 'list_deals', inputSchema: { type: 'object', properties: {}, required: [] } },
];
const server = new Server({ name: 'deals', version: '1' }, { capabilities: { tools: {} } });
server.setRequestHandler(ListToolsRequestSchema, () => ({ tools }));
server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
  // A call to `get_deal` throws whatever its arguments are, so the client gets a protocol error
  // and not a tool result.
  if (params.name !== 'list_deals') throw new Error('The id is missing.');
  // The key is read on each call. A wrong or absent key still gives an ordinary result, but
  // flagged with `isError`; the right one gives an empty JSON list.
  const isError = process.env.DEALS_KEY !== 'right';
  const text = isError ? 'api.deals.example did not accept the key.' : '[]';
  return { content: [{ type: 'text', text }], isError };
});
await server.connect(new StdioServerTransport());
