/*
 * Checks the MCP server calls and the form helpers together, with fetch replaced by a stub that
 * records what was sent. Most tests start from a raw engine entry, turn it into a form through
 * formOf, edit that form and compare the request body that results. The rest feed a raw response
 * to an endpoint and compare the parsed result. The recurring rule is that secrets stay in the
 * engine: a form holds only masks and key names, and the body must not overwrite a stored value by
 * accident.
 */
import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import {
  createMcpServerEntry,
  getMcpServerList,
  testMcpServerEntry,
  updateMcpServerEntry,
} from './mcp';
import {
  buildMcpServerBody,
  type McpServerForm,
  mcpServerToForm,
  normalizeMcpServer,
} from './mcpServerForm';

const api = new EngineClient();
const vaultId = '01234567-89ab-cdef-0123-456789abcdef';

/**
 * Takes the same route as a server from the engine, so the URL is already masked and `saved` holds
 * the starting values that later edits are compared with. The default name has two inner spaces to
 * show that they survive.
 */
function formOf(entry: object): McpServerForm {
  const server = normalizeMcpServer({ name: 'composio  mail', ...entry });
  if (!server) throw new Error('No server');
  return mcpServerToForm(server);
}

describe('the URL of a server', () => {
  it('keeps its stored secret when other fields are saved', async () => {
    const sent = stubFetch({});
    // The first address has its secret in the query, the second in the user part. Both the form
    // and `saved.url` hold the same masked text, so getChangedUrl finds no change.
    for (const url of ['https://a.example/?token=1', 'https://me:pw@a.example/']) {
      await updateMcpServerEntry(api, 'a', formOf({ url }), true, []);
    }
    // Without a `url` field the engine keeps its own address, secret included.
    for (const { body } of sent) expect(body).toEqual({ type: 'http', enabled: true });
  });

  it('is sent when it is replaced, and rejected when it is edited with a masked secret', async () => {
    const sent = stubFetch({});
    const form = formOf({ url: 'https://a.example/?token=1' });
    await updateMcpServerEntry(
      api,
      'a',
      { ...form, url: ' https://b.example/?token=2 ' },
      true,
      [],
    );
    // The spaces around the typed address are trimmed. Its token is typed in full, so
    // hasHiddenSecret lets it through.
    expect(sent[0]?.body).toMatchObject({ url: 'https://b.example/?token=2' });
    // Only the host changes, so the mask stays in the query. Saving this would store the mask as
    // the token.
    const edited = { ...form, url: form.url.replace('a.example', 'b.example') };
    const refused = await updateMcpServerEntry(api, 'a', edited, true, []);
    expect(refused).toMatchObject({
      ok: false,
      status: 400,
      error: 'The secret in this address is hidden. Enter the whole address.',
    });
    // The 400 result is made locally, so the stub has still seen only the first request.
    expect(sent).toHaveLength(1);
  });
});

describe('saving the server form', () => {
  it('keeps stored secrets whose fields are left empty', () => {
    const form = formOf({ url: 'https://a.example', headerKeys: ['Authorization', 'X-Old'] });
    form.headers = [
      { key: 'Authorization', value: '' },
      { key: ' X-New ', value: ' v' },
      { key: 'X-Empty', value: '' },
    ];
    // X-Old is saved but has no row in the form, so it is missing from the result, which removes
    // it.
    const saved = ['Authorization', 'X-Old'];
    // Authorization is empty but saved, so it becomes `true`. X-Empty is empty and not saved, so
    // it is dropped. Keys are trimmed, values are not.
    expect(buildMcpServerBody(form, false, 'update', saved).headers).toEqual({
      Authorization: true,
      'X-New': ' v',
    });
    // A new server has no stored values, so the saved names are ignored and the empty
    // Authorization row is dropped too.
    expect(buildMcpServerBody(form, false, 'create', saved).headers).toEqual({ 'X-New': ' v' });
  });

  it.each([
    ['unchanged arguments', '', ['--path=C:\\Program Files\\x', '-v']],
    ['an added argument', '  -q ', ['--path=C:\\Program Files\\x', '-v', '-q']],
  ])('sends the arguments without splitting existing ones at spaces: %s', (_, typed, args) => {
    const form = formOf({ command: 'x', args: ['--path=C:\\Program Files\\x', '-v'] });
    // The form holds the arguments joined by spaces. Unchanged text returns the saved array as it
    // is; with "-q" appended, the known argument containing a space is matched first, and the rest
    // is split into "-v" and "-q".
    form.args += typed;
    expect(buildMcpServerBody(form, true, 'update').args).toEqual(args);
  });

  it('creates a command server with its arguments and vault keys, switched off', async () => {
    const sent = stubFetch({ body: { server: { name: 'a' } } });
    const form = formOf({ command: 'composio', args: ['-a', '/x'] });
    form.args = '  -a   /x ';
    form.env = [
      { key: 'KEY', value: `vault:${vaultId}` },
      { key: 'OTHER', value: 'vault:NOPE' },
    ];
    form.headers = [{ key: 'H', value: `vault:${vaultId}` }];
    const result = await createMcpServerEntry(api, form);
    expect(sent[0]?.body).toEqual({
      name: 'composio  mail',
      command: 'composio',
      args: ['-a', '/x'],
      env: { KEY: `vault:${vaultId}`, OTHER: 'vault:NOPE' },
      enabled: false,
      vaultKeys: [vaultId],
    });
    // The reply has neither a URL nor a command, which gives "stdio", and no `enabled` field,
    // which counts as true.
    expect(result).toMatchObject({ ok: true, value: { name: 'a', type: 'stdio', enabled: true } });
  });
});

it('lists servers with the names of their secrets, but without values', async () => {
  const env = { KEY: 'TOP' };
  // KEY occurs both in `env` and in `envKeys` and is listed once. The second entry has no name, so
  // it is dropped.
  const mcpServers = [{ name: 'a', env, envKeys: ['KEY', 'B'], enabled: false }, { url: 'x' }];
  stubFetch({ body: { mcpServers, signInsLocked: 'all' } });
  const list = await getMcpServerList(api);
  expect(list).toMatchObject({
    value: { servers: [{ envKeys: ['KEY', 'B'], enabled: false }], signInsLocked: null },
  });
  // toMatchObject ignores extra fields, so the whole result is searched for the value.
  expect(JSON.stringify(list)).not.toContain('TOP');
});

// An error outweighs `ok: true`, and `total` outweighs the length of `tools`.
it.each([
  [{ tools: [1, 2] }, { ok: true, tools: 2, message: '', signIn: false }],
  [
    { ok: true, error: 'Refused', total: 9 },
    { ok: false, tools: 9, message: 'Refused' },
  ],
  [
    { ok: false, auth: 'required' },
    { ok: false, signIn: true },
  ],
])('reads the test response %j', async (body, value) => {
  stubFetch({ body });
  // The outer `ok` says that the request worked; the one in `value` says whether the server passed
  // its test.
  expect(await testMcpServerEntry(api, 'a')).toMatchObject({ ok: true, value });
});
