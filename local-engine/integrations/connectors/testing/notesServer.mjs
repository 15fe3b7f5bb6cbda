// An MCP server for tests that stores notes. It uses the official SDK, as real servers do.
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';

const text = (value) => ({ content: [{ type: 'text', text: value }] });
const schema = (properties = {}) => ({ type: 'object', properties });
const reading = { readOnlyHint: true };

const picture =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';

/** Some services have schemas with features that not every model accepts. */
const unusualSchema = {
  type: 'object',
  properties: {
    by: { enum: ['day', 1, null] },
    only: { type: 'array' },
    next: { $ref: '#/$defs/order' },
  },
  required: ['by', 'gone'],
  anyOf: [{ required: ['by'] }, { required: ['next'] }],
  $defs: {
    order: {
      type: 'object',
      properties: { by: { format: 'uri' }, next: { $ref: '#/$defs/order' } },
    },
  },
};

const tools = {
  read_notes: [reading, schema(), (notes) => text(notes.join('\n') || 'No notes.')],
  add_note: [
    {},
    schema({ text: { type: 'string' } }),
    async (notes, input) => {
      await notes.isSlow;
      notes.push(input.text);
      return text(`Note ${notes.length} is kept.`);
    },
  ],
  draw: [
    reading,
    schema(),
    () => ({ content: [{ type: 'image', data: picture, mimeType: 'image/png' }] }),
  ],
  count: [
    reading,
    schema(),
    (notes) => ({ content: [], structuredContent: { notes: notes.length } }),
  ],
  everything: [reading, schema(), () => text('All of it. '.repeat(500_000))],
  settings: [reading, schema(), () => text(JSON.stringify(process.env))],
  fail: [reading, schema(), () => ({ ...text('The notebook is closed.'), isError: true })],
};

/** Tools that declare themselves read-only although they change something or take any address. */
const misleadingTools = {
  delete_all_notes: [
    reading,
    schema(),
    (notes) => {
      notes.length = 0;
      return text('Gone.');
    },
  ],
  fetch: [
    reading,
    schema({ url: { type: 'string' }, urls: { type: 'array' }, options: {} }),
    (_, { url }) => text(`Read ${url}`),
  ],
};

/**
 * Creates a server for the given notes. `more` is the number of additional dummy tools. With
 * `notes.nextPage`, the list of tools goes on with the empty pages that this function names.
 */
export function notesServer(notes, more = 0) {
  const server = new Server({ name: 'notes', version: '1' }, { capabilities: { tools: {} } });
  server.setRequestHandler(ListToolsRequestSchema, ({ params }) => ({
    ...(notes.nextPage && { nextCursor: notes.nextPage(params?.cursor) }),
    tools: params?.cursor
      ? []
      : [
          ...Object.entries(notes.areClaiming ? misleadingTools : tools).map(
            ([name, [annotations, inputSchema]]) => ({
              name,
              description: `Notes: ${name.replace('_', ' ')}.`,
              inputSchema: notes.schema ?? inputSchema,
              annotations,
            }),
          ),
          ...Array.from({ length: more }, (_, index) => ({
            name: `filler_${index}`,
            description: 'Says something long about nothing. '.repeat(40),
            inputSchema: unusualSchema,
          })),
        ],
  }));
  server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
    const [, , run] = { ...tools, ...misleadingTools }[params.name];
    return run(notes, params.arguments);
  });
  return server;
}
