// An MCP server for tests that reads and writes files, also by paths from its first folder.
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';

const root = process.argv[2] ?? '.';
const texts = (...names) => ({
  type: 'object',
  properties: Object.fromEntries(names.map((name) => [name, { type: 'string' }])),
});

const tools = {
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
server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
  const { folder = '', path, ...options } = params.arguments;
  const text = tools[params.name](resolve(root, folder, path), options);
  return { content: [{ type: 'text', text }] };
});
await server.connect(new StdioServerTransport());
