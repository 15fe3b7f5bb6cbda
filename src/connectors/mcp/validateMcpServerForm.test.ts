/*
 * Feeds the form validator a form that is valid except for the fields under test, and compares the
 * error code it returns. A second test builds its form from a stored server, because stored values
 * follow other rules than typed ones.
 */
import { expect, it } from 'vitest';
import {
  EMPTY_MCP_SERVER_FORM,
  type McpServerForm,
  mcpServerToForm,
  normalizeMcpServer,
} from '../../engine/endpoints/mcpServerForm';
import { validateMcpServerForm } from './validateMcpServerForm';

const check = (change: Partial<McpServerForm>) =>
  validateMcpServerForm({
    ...EMPTY_MCP_SERVER_FORM,
    name: 'a',
    url: 'https://a.example',
    ...change,
  });

// The row with 33 letters and no address expects 'name', so the name is checked first. A stdio
// form passes with an unusable address, because its address is not looked at.
it.each<[Partial<McpServerForm>, string | null]>([
  [{}, null],
  [{ name: ' my_tools-2 ' }, null],
  [{ name: '2tools' }, 'name'],
  [{ name: 'My' }, 'name'],
  [{ name: 'my tools' }, 'name'],
  [{ name: 'a'.repeat(33), url: '' }, 'name'],
  [{ type: 'stdio', command: '  ' }, 'command'],
  [{ type: 'stdio', command: 'npx', url: 'no address' }, null],
  [{ url: 'a.example' }, 'url'],
  [{ url: 'http://127.0.0.1:8080/mcp' }, null],
  [{ url: 'http://localhost' }, null],
  [{ url: 'http://192.168.0.2' }, 'url'],
  [{ url: 'ftp://a.example' }, 'url'],
  [{ url: 'http://me@a.example' }, 'url-credentials'],
])('finds the invalid field in a form with %j: %s', (change, result) => {
  expect(check(change)).toBe(result);
});

// The name has 45 characters and the address is plain http to a private host, so both would fail
// if they were typed into a new form.
it('accepts a stored server, but checks its address again when it is changed', () => {
  const name = 'a-service-from-the-catalogue-with-a-long-name';
  const server = normalizeMcpServer({ name, url: 'http://192.168.0.2/?token=1' });
  if (!server) throw new Error('No server');
  const form = mcpServerToForm(server);
  expect(validateMcpServerForm(form)).toBeNull();
  expect(validateMcpServerForm({ ...form, url: 'http://192.168.0.3' })).toBe('url');
});
