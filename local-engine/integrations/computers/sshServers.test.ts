/*
 * Tests servers that a user adds by SSH, with a fresh engine and a local SSH server for each test.
 * Requests go through the engine's HTTP API, the engine connects to the host, and the tests look
 * into the host's folder to see what really happened there. A server must be added, checked once
 * to learn its host key, and checked again with that fingerprint before it counts as trusted; many
 * tests start from that state. Others call key lookup, command runs and file reads directly.
 */
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { allowAction, listAllowedActions } from '../../workspaces/threads/allowedActions';
import { type Reply, TestModel, toolCall } from '../models/testModel';
import { runCommand } from './runCommand';
import { readServerFile } from './serverFiles';
import { findAgent, findAliasKey, findCredentials } from './sshKey';
import { findSshServer, type SshServer } from './sshServers';
import { SshHost } from './testing/sshHost';

let tolva: TestEngine;
let host: SshHost;
beforeEach(async () => {
  [tolva, host] = await Promise.all([TestEngine.start(), SshHost.start()]);
});
// `HOME` and `SSH_AUTH_SOCK` belong to the whole process, so a stub left behind would change the
// tests that follow.
afterEach(() => vi.unstubAllEnvs());
afterEach(() => Promise.all([tolva.remove(), host.remove()]));

/**
 * The outer fingerprint is the one that the server has just presented. The one inside `server`
 * comes from the stored record, so it is absent until the user has trusted a key.
 */
interface TestResponse {
  code?: string;
  hostKeyFingerprint?: string;
  server: { id: string; status: string; problem?: string; hostKeyFingerprint?: string };
}

async function add(fields: object = {}): Promise<string> {
  const body = { ...host.fields, ...fields };
  return (await tolva.call<TestResponse>('POST', '/api/tolva-vps/servers', body)).body.server.id;
}
/**
 * Without a fingerprint this is a plain check. With one, the request also carries the user's
 * consent, which holds for exactly that key.
 */
const check = (id: string, hostKeyFingerprint?: string) =>
  tolva.call<TestResponse>(
    'POST',
    `/api/tolva-vps/servers/${id}/test`,
    hostKeyFingerprint ? { trustHostKey: true, hostKeyFingerprint } : {},
  );
async function addTrusted(): Promise<string> {
  const id = await add();
  // The inner check runs first and is refused, but its answer names the fingerprint that the outer
  // check then confirms.
  await check(id, (await check(id)).body.hostKeyFingerprint);
  return id;
}
const listed = async () =>
  (await tolva.call<{ computers: object[] }>('GET', '/api/computers')).body.computers;

test('a server is used only after the user has trusted its real host key', async () => {
  const id = await add();
  const first = await check(id);
  expect(first).toMatchObject({ status: 409, body: { code: 'host_key_unknown' } });
  expect(await listed()).toEqual([]);

  // A SHA-256 digest has 32 bytes, which are 43 base64 characters without padding. The fingerprint
  // is therefore well formed and is refused because it does not match.
  const other = `SHA256:${'A'.repeat(43)}`;
  expect(await check(id, other)).toMatchObject({ status: 409, body: { code: 'host_key_unknown' } });

  const fingerprint = first.body.hostKeyFingerprint;
  const trusted = await check(id, fingerprint);
  expect(trusted.body.server).toMatchObject({
    status: 'reachable',
    hostKeyFingerprint: fingerprint,
  });
  expect(await listed()).toMatchObject([{ computerId: id, type: 'byo_vps', status: 'online' }]);
});

test('a changed host key is reported, and the trusted one is kept', async () => {
  const id = await addTrusted();
  // The port and the user's key stay the same, so the host key is the one thing that differs in
  // the next check.
  await host.changeHostKey();
  const { status, body } = await check(id);
  expect({ status, code: body.code }).toEqual({ status: 409, code: 'host_key_changed' });
  // The stored fingerprint must still be the old one while the answer reports the new one.
  expect(body.server.hostKeyFingerprint).not.toBe(body.hostKeyFingerprint);
  expect(await listed()).toMatchObject([{ status: 'offline' }]);
});

test('distinguishes a refused key, a missing key, an unreachable server and a wrong port', async () => {
  const id = await addTrusted();
  // The host accepts just the user `ann`, so the right key is refused for `bob`. The host key has
  // to be trusted first, otherwise the check would end with `host_key_unknown`.
  const stranger = await add({ username: 'bob' });
  const { body } = await check(stranger);
  expect((await check(stranger, body.hostKeyFingerprint)).body.server).toMatchObject({
    status: 'auth_failed',
    problem: 'The server does not accept this key for this user.',
  });
  // The missing key is reported by the first check, before any host key was confirmed.
  const serverWithoutKey = await add({ keyPath: '/nowhere/key' });
  expect((await check(serverWithoutKey)).body.server).toMatchObject({
    status: 'auth_failed',
    problem: 'There is no readable key at this path.',
  });
  // Stopped only now, because the cases above need a host that answers.
  await host.stop();
  expect((await check(id)).body.server.status).toBe('unreachable');
  // The engine's own HTTP port accepts the connection but does not speak SSH.
  const { body: page } = await check(await add({ port: tolva.port }));
  expect(page.server.problem).toContain('not an SSH server');
});

test('loading the list detects a server that has stopped', async () => {
  const id = await addTrusted();
  // Reads the stored record directly, so that looking at it does not load the list, which is what
  // starts a new check here.
  const findServer = () => findSshServer(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), id);
  // Moves the engine's clock on by three minutes, 180,000 ms, so that the last check counts as old
  // without real waiting.
  const advancePastCheck = () =>
    tolva.call('POST', '/__control', { do: 'advance', ms: 3 * 60_000 });
  const { lastCheckedAt = 0 } = findServer();
  await advancePastCheck();
  await listed();
  // The stored time is polled, because the list may be answered before the check that it started
  // has ended.
  await vi.waitFor(() => expect(findServer().lastCheckedAt).toBeGreaterThan(lastCheckedAt));
  expect(await listed()).toMatchObject([{ status: 'online' }]);

  await host.stop();
  await advancePastCheck();
  // Here each attempt loads the list again, until one of the answers shows the result of the new
  // check.
  await vi.waitFor(async () => expect(await listed()).toMatchObject([{ status: 'offline' }]));
});

test('an archived server disappears, and is trusted as before when it is added again', async () => {
  const id = await addTrusted();
  await tolva.call('POST', `/api/tolva-vps/servers/${id}/archive`, {});
  expect(await listed()).toEqual([]);
  expect((await check(id)).status).toBe(404);
  // The archived record is found by host, port and user name. The label is not compared, so a new
  // label still leads to the old id.
  expect(await add({ label: 'Cellar' })).toBe(id);
  // One check without a fingerprint is enough, because the host key came back with the record.
  expect((await check(id)).body.server).toMatchObject({ label: 'Cellar', status: 'reachable' });
});

test('edits and restores a server, and a new address resets its host key and permissions', async () => {
  const post = (id: string, action = '', body: object = {}) =>
    tolva.call<TestResponse>('POST', `/api/tolva-vps/servers/${id}${action}`, body);
  // Starts with a key path that cannot be read, so that the edit below has a failed status to
  // reset.
  const id = await add({ authType: 'key_path', keyPath: '/nowhere/key' });
  await check(id);
  // Host and port are unchanged, yet the status returns to `untested`, since the key path may now
  // lead to another result.
  expect((await post(id, '', host.fields)).body.server).toMatchObject({ id, status: 'untested' });
  const trusted = await check(id, (await check(id)).body.hostKeyFingerprint);
  const { hostKeyFingerprint } = trusted.body.server;
  expect(trusted.body.server.status).toBe('reachable');

  await post(id, '/archive');
  expect((await post(id, '/restore')).body.server).toMatchObject({ id, hostKeyFingerprint });
  expect(await listed()).toMatchObject([{ computerId: id }]);

  // After a change of the address, the user must trust the new host key, and the bots'
  // permissions are gone.
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const { id: botId } = await tolva.mainBot();
  allowAction(w, botId, `server:${id}:bash`);
  // A label is not part of `user@host:port`, so the permission stays.
  await post(id, '', { ...host.fields, label: 'Cellar' });
  expect(listAllowedActions(w, botId)).toHaveLength(1);
  // Deliberately not awaited, so that the address changes while this check may still be running.
  const runningCheck = check(id);
  const moved = await post(id, '', { ...host.fields, host: 'other.example' });
  expect(moved.body.server.hostKeyFingerprint).toBeUndefined();
  expect(listAllowedActions(w, botId)).toEqual([]);
  // Waits for the old check to end, otherwise its late result could arrive after the assertions
  // and go unnoticed.
  await runningCheck;
  // A check of the old address that ends after the change does not affect the new one.
  expect(findSshServer(w, id).status).not.toBe('reachable');
  expect(findSshServer(w, id).hostKey).toBeUndefined();
  expect((await post(id, '', { ...host.fields, host: 'a;reboot' })).status).toBe(400);
});

test('refuses host and user names that a shell could run as a command', async () => {
  // A semicolon would end the command in a shell, and a name with a leading dash would be read as
  // an option of `ssh`.
  for (const fields of [{ host: 'a.example;reboot' }, { username: '-oProxyCommand=sh' }]) {
    const body = { ...host.fields, ...fields };
    expect((await tolva.call('POST', '/api/tolva-vps/servers', body)).status).toBe(400);
  }
});

test('an SSH alias uses the first key that its configuration names', () => {
  // The first matching block with a key wins. `a.work` matches `*.work`, `old.work` is excluded
  // there by `!` and falls through to `Host *`, and `home` has a quoted path with a space, whose
  // quotes must be removed.
  const config = `
Host *.work !old.work
  IdentityFile ~/.ssh/work
Host home
  User ann
  IdentityFile "~/.ssh/my home"
Host *
  IdentityFile ~/.ssh/usual`;
  const keys = ['a.work', 'old.work', 'home'].map((alias) => findAliasKey(config, alias));
  expect(keys).toEqual(['~/.ssh/work', '~/.ssh/usual', '~/.ssh/my home']);
});

test('an SSH alias without its own key uses the default key or the SSH agent', () => {
  // Makes `~/.ssh` lead into the temporary folder instead of the folder of whoever runs the tests.
  vi.stubEnv('HOME', host.folder);
  // Replaces a socket inherited from the surrounding session, which would otherwise decide the
  // result.
  vi.stubEnv('SSH_AUTH_SOCK', '');
  const server = { authType: 'ssh_alias', sshAlias: 'home' } as SshServer;
  expect(() => findCredentials(server)).toThrow('has no key');
  const folder = join(host.folder, '.ssh');
  mkdirSync(folder);
  // `id_ed25519` is one of the standard key names, so it is found without any configuration.
  copyFileSync(host.keyPath, join(folder, 'id_ed25519'));
  expect(findCredentials(server)).toHaveProperty('privateKey');

  // A line before the first `Host` applies to all aliases. It names a file that does not exist,
  // and the default key must not silently take its place.
  writeFileSync(join(folder, 'config'), 'IdentityFile ~/.ssh/protected');
  expect(() => findCredentials(server)).toThrow('no readable key');
  vi.stubEnv('SSH_AUTH_SOCK', '/agent');
  // `toEqual` also proves that no private key is passed along with the agent.
  expect(findCredentials(server)).toEqual({ agent: '/agent' });
});

test('the SSH agent of Windows is used while it runs, unless another one is set', () => {
  const pipe = '\\\\.\\pipe\\openssh-ssh-agent';
  vi.stubEnv('SSH_AUTH_SOCK', '');
  // The second argument answers whether a path exists, so the Windows case can be tested on any
  // system.
  expect(findAgent('win32', (path) => path === pipe)).toBe(pipe);
  expect(findAgent('win32', () => false)).toBeUndefined();
  // On Linux the pipe is not considered, even if the path seems to exist.
  expect(findAgent('linux', () => true)).toBeUndefined();
  vi.stubEnv('SSH_AUTH_SOCK', '/agent');
  expect(findAgent('win32', () => true)).toBe('/agent');
});

test('stopping a command also ends it on the server', async () => {
  const id = await addTrusted();
  const server = findSshServer(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), id);
  const stopper = new AbortController();
  // `$$` is the process number of the shell. The loop lasts about 600 × 0.1 s, a minute, so an
  // early end must come from the abort.
  const command = 'echo $$ > number.txt; for _ in $(seq 600); do sleep 0.1; done';
  const run = runCommand(server, command, stopper.signal);
  // Throws while the file is missing and gives 0 while it is still empty. `waitFor` tries again in
  // both cases.
  const readNumber = () => Number(readFileSync(join(host.folder, 'number.txt'), 'utf8'));
  await vi.waitFor(() => expect(readNumber()).toBeGreaterThan(0));
  const number = readNumber();
  stopper.abort();
  await expect(run).rejects.toThrow();
  // Signal 0 sends nothing and just tests whether the process exists; `ESRCH` means that it is
  // gone. This works because the host runs its commands on this machine.
  await vi.waitFor(() => expect(() => process.kill(number, 0)).toThrow('ESRCH'));
});

test('a connection that breaks during a command asks to check whether the work was done', async () => {
  const id = await addTrusted();
  const server = findSshServer(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), id);
  const run = runCommand(server, 'touch begun; sleep 60', new AbortController().signal);
  // The expectation is attached before the connection breaks, so the rejection never goes
  // unhandled.
  const result = expect(run).rejects.toThrow('Check whether the work was done');
  // Breaking the connection before the command has begun would test a different case.
  await vi.waitFor(() => expect(existsSync(join(host.folder, 'begun'))).toBe(true));
  host.breakConnections();
  await result;
});

test('files, folders and outputs without end do not fill the memory', async () => {
  const id = await addTrusted();
  const server = findSshServer(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), id);
  const { signal } = new AbortController();
  // Set after the server was trusted. The host reads the flag at each request, so it takes effect
  // at once.
  host.isEndless = true;
  await expect(readServerFile(server, 'key', signal)).rejects.toThrow('too large');
  await expect(readServerFile(server, '.', signal)).rejects.toThrow('too many files');

  // Twenty million characters without a line break, so a limit that counts lines would not help.
  const endlessLine = 'head -c 20000000 /dev/zero | tr "\\0" x';
  for (const redirection of ['', '>&2']) {
    // The host looks for `sh` in its own programs first, so this script runs instead of whatever
    // command is sent, here `true`.
    host.replaceProgram('sh', `{ ${endlessLine}; } ${redirection}`);
    const output = await runCommand(server, 'true', signal);
    // The notice has 27 characters and a line break, which leaves seven of the 35 for the end of
    // the output.
    expect(output.slice(0, 35)).toBe('[The beginning is left out]\nxxxxxxx');
    expect(output.length).toBeLessThan(200_000);
  }
});

const calls = (name: string, input: object): Reply => ({
  calls: [toolCall(name, input)],
});

test('a bot on a server reads at once, and changes something only after approval', async () => {
  const model = await TestModel.start();
  await tolva.connectModel(model, 'large');
  const bot = await tolva.mainBot();
  await tolva.call('PATCH', `/api/bots/${bot.id}`, { approvalMode: 'ask' });
  // The tools named in the latest request to the model, or none if there was no request.
  const listOfferedTools = () =>
    model.requests.at(-1)?.tools?.map((tool) => tool.function.name) ?? [];
  model.replies = [{ text: 'Hello.' }];
  await tolva.ask('Hello');
  expect(listOfferedTools()).not.toContain('bash');

  const id = await addTrusted();
  const place = { mode: 'cloud_computer', accessLevel: 'ask', botId: bot.id };
  await tolva.call('POST', `/api/computers/${id}/binding`, place);
  writeFileSync(join(host.folder, 'notes.txt'), 'Water the beans');
  // The read is answered without a question, so the model is asked again and gets the second
  // reply. That one stops at the approval card.
  model.replies = [
    calls('read', { path: '~/notes.txt' }),
    calls('bash', { command: 'cat notes.txt > copy.txt; echo copied; exit 3' }),
  ];
  const { card } = await tolva.ask('Copy my notes');
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain('Water the beans');
  expect(card).toMatchObject({
    title: 'Run this command on Workshop?',
    subtitle: 'cat notes.txt > copy.txt; echo copied; exit 3',
  });
  // The card alone must not have started the command.
  expect(existsSync(join(host.folder, 'copy.txt'))).toBe(false);

  model.replies = [{ text: 'It is copied.' }];
  const answer = { requestId: card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${bot.threadId}/respond`, answer);
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('It is copied.');
  // The model learns both the exit code 3 and the output, although the command counts as failed.
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toMatch(/ended with 3\..*copied/);
  const steps = (await tolva.messages()).flatMap(({ tool }) => (tool ? [tool.label] : []));
  expect(steps.slice(-2)).toEqual([
    'Read files on Workshop',
    // The label of a command that ended with an error.
    'bash · Ran a command on Workshop',
  ]);

  // With full access the bot writes without asking, but it still cannot reach the engine itself.
  const free = { ...place, accessLevel: 'full_access' };
  await tolva.call('POST', `/api/computers/${id}/binding`, free);
  // The second call lacks its content and the third is refused. Both errors go back to the model,
  // which carries on to the last reply.
  model.replies = [
    calls('write', { path: 'new.txt', content: 'Fresh' }),
    calls('write', { path: 'new.txt' }),
    calls('bash', { command: `curl ${tolva.url}/api/bots` }),
    { text: 'Done.' },
  ];
  // The port of the test engine is only known after its start.
  tolva.engine.settings.port = tolva.port;
  expect((await tolva.ask('Write')).text).toBe('Done.');
  expect(readFileSync(join(host.folder, 'new.txt'), 'utf8')).toBe('Fresh');
  // `JSON.stringify` escapes the quotes inside the message, hence the backslash in the pattern.
  expect(JSON.stringify(model.requests.at(-1)?.messages)).toMatch(
    /"content\\" is missing.*address of Tolva itself/,
  );

  const { rows } = (await tolva.call<{ rows: object[] }>('GET', `/api/computers/${id}/audit`)).body;
  // Newest first. The array must match in length too, so the incomplete write and the refused
  // `curl` have left no row. The human rows stand where the two binding requests were made.
  expect(rows).toMatchObject([
    { actor: 'bot', summary: 'write: new.txt' },
    { actor: 'human' },
    { summary: 'bash: cat notes.txt > copy.txt; echo copied; exit 3' },
    { summary: 'read: ~/notes.txt' },
    { actor: 'human' },
  ]);
  await model.stop();
});
