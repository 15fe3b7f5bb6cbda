/*
 * Renders the skills and MCP settings page over a fake engine client and checks what the user
 * sees, where the focus goes and which calls reach the engine. `show` prepares the answers for the
 * first load, renders the page and returns `method`. With it a test replaces an answer for a later
 * call or reads the recorded calls, so the answer to an action has to be set before the `press`
 * that triggers it. `press`, `type` and `notice` work on whatever is rendered at that moment.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { failureResult } from '../engine/callApi';
import { normalizeMcpServer } from '../engine/endpoints/mcpServerForm';
import { EngineError } from '../engine/errors';
import { makeBot } from '../shell/engineState/testEngine';
import type { EngineState } from '../shell/engineState/types';
import { inWorkspace } from '../shell/screens/testing/inWorkspace';
import { fakeClient, fakeEngine, pending } from '../shell/stores/testing/fakes';
import { NEW_SERVER, openServer } from './mcp/openServer';
import { SkillsMcpSettings } from './SkillsMcpSettings';

// Unmounts the page between tests. The queries search the whole document, so a leftover page would
// give duplicate matches.
afterEach(cleanup);

const ok = <Value,>(value: Value) => ({ ok: true, value });
/**
 * `description` is empty because the tests find a skill by its name alone.
 */
const skill = (name: string, enabled = true) => ({ name, description: '', enabled });
const vaultId = '01234567-89ab-cdef-0123-456789abcdef';

interface Lists {
  hasBot?: boolean;
  skills?: object[];
  library?: object;
  servers?: object[];
  signInsLocked?: 'read' | null;
}

async function show({
  hasBot = true,
  skills = [],
  library = ok([]),
  servers = [],
  signInsLocked = null,
}: Lists = {}) {
  const { api, method } = fakeClient();
  // Reads `skills` again on each call, so a test that pushes to its own array changes what the
  // next reload returns. The bot starts with the library skill "old" assigned.
  method('getBotSkills').mockImplementation(async () =>
    ok({ skills, library: [], assigned: ['old'] }),
  );
  method('getSkillsLibrary').mockResolvedValue(library);
  // Unlike the skills above, the servers are normalized once, here. A test that wants a different
  // list later has to mock this method again.
  method('getMcpServerList').mockResolvedValue(
    ok({ servers: servers.map(normalizeMcpServer), signInsLocked }),
  );
  // Just the first id has the form of a UUID. The vault test below counts the options to check
  // which entries the form offers.
  method('getVaultSecretsMetadata').mockResolvedValue([
    { id: vaultId, label: 'Weather key' },
    { id: 'other', label: 'No item' },
  ]);
  const selectedBot = hasBot ? makeBot('Scout') : undefined;
  const engine = { ...fakeEngine({ selectedBot }).state, api } as unknown as EngineState;
  // The async `act` lets the mocked answers arrive and render, so a test can query the loaded
  // lists as soon as `show` returns.
  await act(async () => void render(inWorkspace(<SkillsMcpSettings />, { engine })));
  return method;
}

const press = (name: string | RegExp) =>
  act(async () => {
    const button = screen.getByRole('button', { name });
    // `fireEvent.click` does not move the focus as a real click does. Without this line, the
    // checks that the focus returns to a button would not start from a realistic state.
    button.focus();
    fireEvent.click(button);
  });
const type = (name: string | RegExp, value: string) =>
  fireEvent.change(screen.getByLabelText(name), { target: { value } });
/**
 * Gives undefined while no notice is shown, so a comparison with a text then fails instead of
 * throwing.
 */
const notice = () => document.querySelector('[data-skills-r12-notice]')?.textContent;

it('shows the other lists when one cannot be loaded', async () => {
  // The library fails with 404 while the skills and servers load. The alert about sign-ins comes
  // from `signInsLocked`, which arrives inside a successful server list.
  await show({ skills: [skill('plan')], library: failureResult(404, {}), signInsLocked: 'read' });
  expect(screen.getByText('plan')).toBeTruthy();
  expect(screen.getByText('The shared skills library is off in this engine.')).toBeTruthy();
  expect(screen.getByRole('alert').textContent).toMatch(/^Saved sign-ins can't be read/);
  expect(screen.getByText('No custom MCP servers yet.')).toBeTruthy();
});

it('adds and removes library skills only if a bot is selected', async () => {
  // The three entries cover the cases of the library: not assigned, assigned to this bot, and
  // given to every bot. The last one must have no "Connect" button.
  const library = ok([skill('new'), skill('old'), { ...skill('all'), everyBot: true }]);
  const method = await show({ library });
  method('setBotLibrarySkills').mockImplementation(async () => ok({}));
  expect(screen.queryByRole('button', { name: 'Connect: all' })).toBeNull();
  const connectedElsewhere = { skills: [], library: [], assigned: ['old', 'other'] };
  // Answers just the next read of the bot's skills, which the press below triggers. It simulates
  // that "other" was assigned elsewhere after the page had loaded.
  method('getBotSkills').mockResolvedValueOnce(ok(connectedElsewhere));
  await press('Connect: new');
  expect(notice()).toBe('Added to this bot');
  await press('Hide on this bot: old');
  // The first call keeps "other", which shows that the names are built from a fresh read and not
  // from the loaded list. By the second call the mock is back to ["old"], so hiding "old" leaves
  // an empty list.
  expect(method('setBotLibrarySkills').mock.calls.map(([, names]) => names)).toEqual([
    ['old', 'other', 'new'],
    [],
  ]);
  // The second page needs the first one gone, because the queries below would otherwise still find
  // its buttons.
  cleanup();
  await show({ library, hasBot: false });
  expect(screen.getByText('Pick a bot in the list on the left.')).toBeTruthy();
  expect(screen.queryByRole('button', { name: /^(Connect|Hide)/ })).toBeNull();
});

it('runs only one action at a time, and keeps the list when it fails', async () => {
  const method = await show({ skills: [skill('plan'), skill('trip', false)] });
  // Keeps the engine call unanswered, so the state during a running action can be checked before
  // the test resolves it.
  const switching = pending<object>();
  method('setBotSkillEnabled').mockReturnValue(switching.promise);
  await press('Disable: plan');
  expect(screen.getAllByRole<HTMLButtonElement>('button').every((one) => one.disabled)).toBe(true);
  await act(async () => switching.resolve(failureResult(500, { error: 'down' })));
  expect(notice()).toBe('Failed 500: down');
  // The one call is the first load, so a failed action does not reload the list.
  expect(method('getBotSkills')).toHaveBeenCalledTimes(1);
  // The button was disabled while the action ran, so this checks that the focus is on it again
  // afterwards.
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Disable: plan' }));
});

it('saves each edit of a skill file as the next version', async () => {
  const skills = [skill('plan')];
  const method = await show({ skills });
  method('getBotSkillText').mockImplementation(async (_, name) => ok(`I am ${name}.`));
  method('copySkillAsNewVersion').mockImplementation(async (_bot, { name }) => {
    const copy = name === 'plan' ? 'plan-v2' : 'plan-v3';
    // Adds the copy to the array that `getBotSkills` reads, so the next reload lists it. The first
    // edit turns "plan" into "plan-v2", the second turns "plan-v2" into "plan-v3".
    skills.push(skill(copy));
    // `oldStillOn` is undefined for "plan" and true for "plan-v2", so the notice about the old
    // version belongs to the second save.
    return ok({ name: copy, oldStillOn: name !== 'plan' || undefined });
  });
  await press('Open: plan');
  for (const edited of ['First edit', 'Second edit']) {
    await press('Edit');
    const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save as new version' });
    // Nothing has been edited yet, so there is no new version to save.
    expect(save.disabled).toBe(true);
    fireEvent.change(screen.getByRole('textbox'), { target: { value: edited } });
    await press('Save as new version');
  }
  expect(screen.getByText('I am plan-v3.')).toBeTruthy();
  expect(notice()).toBe('New version saved, but the old one is still on');
  const calls = method('copySkillAsNewVersion').mock.calls;
  // The second save starts from "plan-v2", not from "plan", and passes the names known by then,
  // including the first copy.
  expect(calls.map(([, { name }, text, names]) => [name, text, names])).toEqual([
    ['plan', 'First edit', ['plan']],
    ['plan-v2', 'Second edit', ['plan', 'plan-v2']],
  ]);
  await press('Close');
  // The button that opened the file was "Open: plan". After two saves the focus goes to the entry
  // of the version that was open last.
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Open: plan-v3' }));
});

it('keeps the edited text of a skill file when the list fails to reload', async () => {
  const method = await show({ skills: [skill('plan')] });
  method('getBotSkillText').mockResolvedValue(ok('I plan.'));
  await press('Open: plan');
  await press('Edit');
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'I plan trips.' } });
  // Fails one reload only. The second "Update" gets the normal answer again.
  method('getBotSkills').mockResolvedValueOnce(failureResult(0, {}));
  await press('Update');
  // The failed list takes the text box off the page, so the edited text has to survive outside of
  // it until the list is back.
  expect(screen.queryByRole('textbox')).toBeNull();
  await press('Update');
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('I plan trips.');
});

it('shows an error instead of an empty file when a skill cannot be loaded', async () => {
  const method = await show({ skills: [skill('plan')] });
  method('getBotSkillText').mockResolvedValue(failureResult(0, {}));
  await press('Open: plan');
  expect(notice()).toBe('No connection to Tolva.');
  // A failed load must not look like a file without text, which the user might then edit and save.
  expect(screen.queryByText('The file is empty.')).toBeNull();
});

it('adds an MCP server turned off, with a key from the vault', async () => {
  const method = await show();
  method('createMcpServerEntry').mockResolvedValue(ok(null));
  await press('Add server');
  const problem = () => document.querySelector('[data-mcp-r12-invalid]');
  // An untouched form reports no problem. Once a name is typed, the missing URL is the first thing
  // reported.
  expect(problem()).toBeNull();
  type('Name', 'My');
  expect(problem()?.getAttribute('data-mcp-r12-invalid')).toBe('url');
  type('URL', 'https://a.example/mcp');
  await press('Add row');
  type('Headers · 1', 'Authorization');
  // The row's labels use the header name as soon as there is one, so this field can be found only
  // after "Authorization" was typed.
  const choice = screen.getByLabelText('Authorization · Take from Vault');
  expect(within(choice).getAllByRole('option')).toHaveLength(2);
  fireEvent.change(choice, { target: { value: `vault:${vaultId}` } });
  expect(screen.getByText('From Vault: Weather key')).toBeTruthy();
  await press('Add (turned off)');
  // The name typed as "My" is sent as "my", and the header holds a reference to the vault entry
  // instead of the key itself.
  expect(method('createMcpServerEntry')).toHaveBeenCalledWith(
    expect.objectContaining({
      name: 'my',
      headers: [{ key: 'Authorization', value: `vault:${vaultId}` }],
    }),
  );
  expect(notice()).toMatch(/^Server added turned off/);
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Add server' }));
});

it('edits a server without its secrets, and requires them again for a new address', async () => {
  // The engine returns the address with its secret masked and gives just the names of saved
  // headers, so the form never has the real values.
  const url = 'https://a.example/mcp?key=•••';
  const method = await show({
    servers: [{ name: 'mail', url, headerKeys: ['Authorization'], enabled: false }],
  });
  method('updateMcpServerEntry').mockResolvedValue(failureResult(400, { error: 'No' }));
  await press('Edit: mail');
  expect(screen.getByLabelText<HTMLInputElement>('Name').disabled).toBe(true);
  const value = screen.getByLabelText<HTMLInputElement>('Authorization · value');
  expect([value.value, value.placeholder]).toEqual(['', 'saved · leave empty']);
  await press('Save');
  const [name, form, isEnabled, savedKeys] = method('updateMcpServerEntry').mock.calls[0] ?? [];
  // The masked address goes back unchanged, and the saved header names go along with it as the
  // fourth argument.
  expect([name, form.url, isEnabled, savedKeys]).toEqual(['mail', url, false, ['Authorization']]);
  expect(notice()).toBe('Failed 400: No');
  type('URL', 'https://b.example/mcp');
  // The form is still open after the failed save. With another host, the placeholder no longer
  // offers to keep the saved value.
  expect(value.placeholder).toBe('value');
});

it('focuses the key field if a server needs a key, and rejects a value without a name', async () => {
  const server = { name: 'weather', url: 'https://a.example/mcp', auth: 'key', error: 'No key.' };
  // Called before the page is rendered: the request to open "weather" waits until the page mounts
  // and picks it up.
  openServer(() => {}, 'weather');
  const method = await show({ servers: [server] });
  const value = screen.getByLabelText<HTMLInputElement>('Authorization · value');
  expect(document.activeElement).toBe(value);
  await press('Cancel');
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Enter key: weather' }));
  expect(screen.getByText('No key.')).toBeTruthy();

  await press('Edit: weather');
  await press('Add row');
  // The first row has no name yet, hence the label "Headers · value". Typing a value there fills
  // in the name "Authorization" for this server.
  type('Headers · value', 'sun-42');
  expect(screen.getByLabelText<HTMLInputElement>('Headers · 1').value).toBe('Authorization');
  await press('Add row');
  // The label now matches the second row, since the first has a name. This row gets no name of its
  // own, so the save stops before any engine call and the focus moves to the empty name field.
  type('Headers · value', 'north');
  await press('Save');
  expect(method('updateMcpServerEntry')).not.toHaveBeenCalled();
  expect(screen.getByRole('alert').textContent).toBe('Enter a name for this value.');
  expect(document.activeElement).toBe(screen.getByLabelText('Headers · 2'));
});

it('opens the empty form when the user comes to add a server', async () => {
  openServer(() => {}, NEW_SERVER);
  await show({ servers: [] });
  expect(document.activeElement).toBe(screen.getByLabelText('Name'));
});

it('lists the tools of a server, and asks for a key if it has no sign-in', async () => {
  const tools = [{ name: 'weather_today', description: 'The weather in a city' }];
  const url = 'https://a.example/mcp';
  const method = await show({ servers: [{ name: 'weather', url, tools, auth: 'required' }] });
  expect(screen.getByText('weather_today')).toBeTruthy();
  expect(screen.getByText('The weather in a city')).toBeTruthy();
  // The code "key_needed" turns the failed sign-in into a request for a key: "Sign in" disappears
  // and "Enter key" takes its place.
  method('startMcpSignIn').mockRejectedValue(new EngineError('No', 409, 'key_needed'));
  await press('Sign in: weather');
  expect(screen.getByText('This server needs a key.')).toBeTruthy();
  expect(screen.queryByRole('button', { name: 'Sign in: weather' })).toBeNull();
  await press('Enter key: weather');
  expect(document.activeElement).toBe(screen.getByLabelText('Authorization · value'));
});

it('offers the sign-in only for a server that requires one', async () => {
  const url = 'https://notes.example/mcp';
  const method = await show({
    servers: [
      { name: 'notes', url, auth: 'required' },
      { name: 'open', url },
    ],
  });
  // The server "open" has no `auth` value, which is enough to leave the button out.
  expect(screen.queryByRole('button', { name: 'Sign in: open' })).toBeNull();
  const page = { authorizationUrl: 'https://notes.example/authorize' };
  const signIn = method('startMcpSignIn').mockResolvedValue(page);
  await press('Sign in: notes');
  expect(signIn).toHaveBeenCalledWith('notes');
});

it('saves only the edited settings of a server that has changed elsewhere', async () => {
  const mail = { name: 'mail', url: 'https://a.example/mcp', headerKeys: ['Token'] };
  const method = await show({ servers: [mail] });
  method('updateMcpServerEntry').mockResolvedValue(ok(null));
  await press('Edit: mail');
  type('URL', 'https://a.example/mcp/v2');
  // Changed after the form was opened: a second header was added and the server was turned off.
  // The user edited just the URL.
  const latest = { ...mail, headerKeys: ['Token', 'Region'], enabled: false };
  method('getMcpServerList').mockResolvedValue(
    ok({ servers: [normalizeMcpServer(latest)], signInsLocked: null }),
  );
  await press('Save');
  const [, form, isEnabled, savedKeys] = method('updateMcpServerEntry').mock.calls[0] ?? [];
  // The URL comes from the form, while the enabled state and the header names come from the latest
  // list.
  expect([form.url, isEnabled, savedKeys]).toEqual([
    'https://a.example/mcp/v2',
    false,
    ['Token', 'Region'],
  ]);
  expect(form.headers.map(({ key }: { key: string }) => key)).toEqual(['Token', 'Region']);
});

it('keeps a server off that was turned off while it was edited', async () => {
  const servers = [{ name: 'mail', command: 'npx', enabled: true }];
  const method = await show({ servers });
  method('updateMcpServerEntry').mockResolvedValue(ok(null));
  method('toggleMcpServerEntry').mockResolvedValue(ok({}));
  await press('Edit: mail');
  // Set after the form was opened with `enabled: true`, so the lists read from now on say that the
  // server is off.
  method('getMcpServerList').mockResolvedValue(
    ok({ servers: [normalizeMcpServer({ ...servers[0], enabled: false })], signInsLocked: null }),
  );
  await press('Disable: mail');
  await press('Save');
  // The third argument is the enabled state. Sending the value from the opening of the form would
  // turn the server on again.
  expect(method('updateMcpServerEntry').mock.calls[0]?.[2]).toBe(false);
});

// The outer `ok` says that the request worked, the inner one that the server answered the test. A
// needed sign-in wins over the message "x", and an empty message falls back to "Not responding".
it.each([
  [ok({ ok: true, tools: 3 }), 'Connected · tools: 3'],
  [ok({ ok: false, signIn: true, message: 'x' }), 'Service sign-in required'],
  [ok({ ok: false, signIn: false, message: 'Refused' }), 'Refused'],
  [ok({ ok: false, signIn: false, message: '' }), 'Not responding'],
  [failureResult(500, { error: 'down' }), 'Failed 500: down'],
])('shows for the test result %j the text "%s"', async (answer, text) => {
  const method = await show({ servers: [{ name: 'mail', command: 'npx' }] });
  method('testMcpServerEntry').mockResolvedValue(answer);
  await press('Check: mail');
  const result = screen.getByText(text);
  const isGood = text.startsWith('Connected');
  expect(result.getAttribute('data-mcp-r12-test-result')).toBe(isGood ? 'ok' : 'fail');
  // A check shows its result without loading the server list again.
  expect(method('getMcpServerList')).toHaveBeenCalledTimes(1);
});
