// An MCP server for tests that reads and writes files, also by paths from its first folder.
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';

let root = process.argv[2] ?? '.';
let running = 0;
const texts = (...names) => ({
  type: 'object',
  // Many programs take more than they describe.
  additionalProperties: true,
  properties: Object.fromEntries(names.map((name) => [name, { type: 'string' }])),
});

const tools = {
  open_folder(path) {
    root = path;
    return 'It is open.';
  },
  async count_calls() {
    running += 1;
    await wait(200);
    const text = `At the same time: ${running}`;
    running -= 1;
    return text;
  },
  read_file(path, { lastLines = 0 }) {
    if (statSync(path).isDirectory()) return readdirSync(path).join('\n');
    return readFileSync(path, 'utf8').split('\n').slice(-lastLines).join('\n');
  },
  read_json(path) {
    return JSON.stringify(JSON.parse(readFileSync(path, 'utf8')));
  },
  show_page(path) {
    return readFileSync(path, 'utf8');
  },
  write_file(path, { content }) {
    writeFileSync(path, content);
    return 'It is stored.';
  },
  create_pdf(path, { html }) {
    return tools.write_file(path, { content: html });
  },
  delete_file(path) {
    rmSync(path);
    return 'It is deleted.';
  },
};

const server = new Server({ name: 'files', version: '1' }, { capabilities: { tools: {} } });
server.setRequestHandler(ListToolsRequestSchema, () => ({
  tools: [
    {
      name: 'open_folder',
      description: 'Opens the folder in which the other tools work.',
      inputSchema: texts('path'),
      annotations: { readOnlyHint: true },
    },
    {
      name: 'count_calls',
      description: 'Counts calls.',
      inputSchema: texts('path'),
      annotations: { readOnlyHint: true },
    },
    {
      name: 'read_file',
      description: 'Reads a file.',
      inputSchema: texts('path'),
      annotations: { readOnlyHint: true },
    },
    {
      name: 'read_json',
      description: 'Reads a file with data.',
      inputSchema: texts('path'),
      annotations: { readOnlyHint: true },
    },
    {
      name: 'show_page',
      description: 'Shows a page, rendered from its text.',
      inputSchema: texts('path'),
      annotations: { readOnlyHint: true },
    },
    { name: 'write_file', description: 'Writes a file.', inputSchema: texts('path', 'content') },
    { name: 'create_pdf', description: 'Makes a file.', inputSchema: texts('path', 'html') },
    { name: 'delete_file', description: 'Deletes a file.', inputSchema: texts('path') },
  ],
}));
server.setRequestHandler(CallToolRequestSchema, async ({ params }) => {
  const { folder = '', path, ...options } = params.arguments;
  const text = await tools[params.name](resolve(root, folder, path), options);
  return { content: [{ type: 'text', text }] };
});
await server.connect(new StdioServerTransport());
