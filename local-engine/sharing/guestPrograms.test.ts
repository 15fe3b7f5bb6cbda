import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hashOf } from '../base/ids';
import { workspaceOf } from '../context';
import {
  addServer,
  findServer,
  saveSealed,
  updateServerSetup,
  updateServerState,
} from '../integrations/connectors/mcpServers';
import { callTool, listTools } from '../integrations/connectors/serverRequests';
import { toolCall } from '../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import type { MessageRecord } from '../wire';
import { createThread } from '../workspaces/threads/threads';
import { addSecret, changeSecret } from '../workspaces/vault/secrets';
import { Guest, Lending } from './testSharing';

// Guests whom the owner trusts write in `~/git` and `~/site`, also by a program that works on `~/git`.

const programs = join(import.meta.dirname, '../integrations/connectors/testing');
const filesProgram = join(programs, 'filesProgram.mjs');

let home: string;
let lending: Lending;
let ben: Guest;
let grantId: unknown;
let firstInvite: Awaited<ReturnType<typeof lend>>['invite'];
const at = (path: string) => path.replace(/^~/, home);

const getTerms = (approval_mode: string, folders = ['~/git', '~/site']) => {
  const computer_scopes = {
    files: { enabled: true, access: 'read_write', folders: folders.map(at) },
    apps: { enabled: true, allowed: ['files', 'notes'] },
    approval_mode,
  };
  const capability_overrides = { allow_owner_bridge: true, computer_scopes };
  return { capability_overrides, max_redemptions: 2 };
};
const lend = () => lending.lend(getTerms('trusted'));

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
  vi.stubEnv('HOME', home);
  for (const file of [
    '~/git/shop/src/index.ts',
    '~/git/tolva/dist/engine/main.js',
    '~/site/a.css',
  ]) {
    mkdirSync(dirname(at(file)), { recursive: true });
    writeFileSync(at(file), '');
  }
  lending = await Lending.start();
  const owner = workspaceOf(lending.tolva.engine, LOOPBACK_ACCOUNT);
  const args = [filesProgram, at('~/git')];
  addServer(owner, 'files', { type: 'stdio', command: process.execPath, args, env: {} });
  const notes = [join(programs, 'program.mjs')];
  addServer(owner, 'notes', { type: 'stdio', command: process.execPath, args: notes, env: {} });
  for (const name of ['files', 'notes']) updateServerState(owner, name, { enabled: true });
  // On a busy machine, the first answer would not wait for them.
  await listTools(owner, 'files');
  const { invite, taken } = await lend();
  grantId = taken.grant_id;
  firstInvite = invite;
  ben = new Guest(lending.tolva, 'ben@example.test');
  await lending.redeem(invite, ben);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await lending.remove();
  rmSync(home, { recursive: true, force: true });
});

/** Lets a guest's bot write. Returns the result, or "asked" if the owner must agree first. */
async function write(path: string, { guest = lending.guest, tool = 'write' } = {}) {
  const { model } = lending;
  const calls = [toolCall(tool, { path: at(path), content: `Made for ${path}` })];
  model.replies = [{ calls }, { text: 'Done.' }];
  await lending.send(`Write ${path}`, guest);
  const answer = (await lending.readMessages(guest)).at(-1)?.text;
  if (answer !== 'Done.') return answer?.includes('asked the owner') ? 'asked' : answer;
  return String(model.requests.at(-1)?.messages.at(-1)?.content);
}
const writeByProgram = (path: string, guest?: Guest) =>
  write(path, { ...(guest && { guest }), tool: 'mcp__files__write_file' });

/** Answers the open question to the owner, and returns its card. */
async function answer(behavior: 'allow' | 'deny', guest = lending.guest) {
  type Row = MessageRecord & { origin: { threadId: string } };
  const { rows } = (await lending.tolva.call<{ rows: Row[] }>('GET', '/api/inbox')).body;
  const { card, origin } = rows.find((row) => row.card && !row.card.answered) as Row;
  lending.model.replies = [{ text: 'Thanks.' }, { text: 'Thanks.' }];
  const decision = { requestId: card?.requestId, behavior };
  await lending.tolva.call('POST', `/api/threads/${origin.threadId}/respond`, decision);
  expect((await lending.readMessages(guest)).at(-1)?.text).toBe('Thanks.');
  return card;
}

/** Lets the lent program work elsewhere. */
const workOn = (folder: string, env = {}) => {
  const owner = workspaceOf(lending.tolva.engine, LOOPBACK_ACCOUNT);
  const args = [filesProgram, at(folder)];
  const setup = { type: 'stdio', command: process.execPath, args, env } as const;
  updateServerSetup(owner, 'files', setup, true);
};

test('a guest writes a whole project after one yes', async () => {
  expect(await write('~/git/shop/src/index.ts')).toBe('asked');
  await answer('deny');
  expect(await write('~/git/shop/src/index.ts')).toBe('asked');
  expect(readFileSync(at('~/git/shop/src/index.ts'), 'utf8')).toBe('');
  const card = await answer('allow');
  expect(card?.title).toBe(`Write files in ${at('~/git')}, for good?`);
  expect(card?.subtitle).toBe(
    [
      'Some may run one day, also in programs that are connected to Tolva.',
      `Replace the file ${at('~/git/shop/src/index.ts')}?`,
      'Made for ~/git/shop/src/index.ts',
    ].join('\n'),
  );
  expect(readFileSync(at('~/git/shop/src/index.ts'), 'utf8')).toContain('Made for');

  const project = [
    'package.json',
    '.gitignore',
    '.env.example',
    'src/ResetPassword.tsx',
    'LICENSE',
  ];
  for (const name of project) expect(await write(`~/git/shop/${name}`)).toContain('is written');
  expect(await write('~/site/May.txt')).toBe('asked');
  expect(await write('~/git/shop/tools.js', { guest: ben })).toBe('asked');
});

test.each([
  ['a new file', '~/git/shop/new.ts'],
  ['a file', '~/git/shop/src/index.ts'],
])('a yes to write %s does not undo what the owner has written since', async (_, path) => {
  expect(await write(path)).toBe('asked');
  writeFileSync(at(path), 'By the owner');
  await answer('allow');
  expect(readFileSync(at(path), 'utf8')).toBe('By the owner');
});

test('a guest changes things with a lent program after one yes, but deletes nothing unasked', async () => {
  expect(await writeByProgram('~/git/shop/June.md')).toBe('asked');
  const card = await answer('allow');
  expect(card?.title).toBe('Change things with “files”, for good?');
  expect(card?.subtitle).toContain(`Path: ${at('~/git/shop/June.md')}`);
  expect(readFileSync(at('~/git/shop/June.md'), 'utf8')).toContain('Made for');
  expect(await writeByProgram('~/git/shop/server.js')).toBe('It is stored.');

  expect(await write('~/git/shop/server.js', { tool: 'mcp__files__delete_file' })).toBe('asked');
  expect(existsSync(at('~/git/shop/server.js'))).toBe(true);
  for (const path of ['~/git/tolva/dist/engine/main.js', '~/git/shop/.env', '~/git/shop/.npmrc'])
    for (const result of [await write(path), await writeByProgram(path)])
      expect(result).toMatch(/^Error: .*closed/);
  expect(await writeByProgram('~/git/shop/new.js', ben)).toBe('asked');
  expect(existsSync(at('~/git/shop/new.js'))).toBe(false);
});

test('a yes to programs holds on its computer, also one from an earlier version', async () => {
  const { db } = lending.tolva.engine;
  const folder = (place: object) => JSON.stringify([{ path: at('~/git'), ...place }]);
  const allow = (place: object) =>
    db.run("UPDATE grants SET record = json_set(record, '$.codeFolders', json(?))", folder(place));
  allow({ serverId: 'a' });
  expect(await write('~/git/shop/a.js')).toBe('asked');
  // Earlier versions named only servers.
  allow({});
  expect(await write('~/git/shop/b.js')).toContain('is written');
});

test.each([
  ['write programs in a folder', 'write', ['~/git/shop/a.js', '~/git/shop/b.js'], ['~/git']],
  ['use a program', 'mcp__files__write_file', ['~/git/a.txt', '~/git/b.txt'], ['~/git']],
  ['read a file', 'read', ['~/site/a.css', '~/site/a.css'], []],
])('one yes to %s answers the same question from two chats', async (_, tool, paths, folders) => {
  const { guest, model, tolva } = lending;
  const invite = await lending.invite(getTerms('trusted', folders));
  await lending.redeem(invite, guest, 'again');
  const [bot] = (await guest.bots()).filter(({ shared }) => shared !== undefined);
  const botId = `${bot?.id}`;
  const other = createThread(workspaceOf(tolva.engine, guest.accountId), { botId, title: 'Other' });
  const threads = [`${bot?.threadId}`, other.id];
  const waitForBoth = async () => {
    for (const id of threads) await tolva.engine.turns.get(id)?.done;
  };
  for (const [index, path] of paths.entries()) {
    model.replies = [{ calls: [toolCall(tool, { path: at(path), content: 'Roses' })] }];
    const message = { text: 'Go on', threadId: threads[index], sendId: `${index}` };
    await guest.call('POST', `/api/bots/${botId}/messages`, message);
    await waitForBoth();
  }
  const listOpen = async () => {
    const { rows } = (await tolva.call<{ rows: MessageRecord[] }>('GET', '/api/inbox')).body;
    return rows.filter(({ card }) => card && !card.answered);
  };
  expect(await listOpen()).toHaveLength(2);
  expect((await answer('allow'))?.allowedFor).toBe('always');
  await waitForBoth();
  expect(await listOpen()).toEqual([]);
  const results = model.requests.slice(-2).map(({ messages }) => JSON.stringify(messages.at(-1)));
  expect(results.join()).not.toMatch(/Error|not agreed|closed/);
  if (tool !== 'read')
    expect(paths.map((path) => readFileSync(at(path), 'utf8'))).toEqual(['Roses', 'Roses']);
});

test('what a guest does with a lent program stays apart from its owner and other guests', async () => {
  const owner = workspaceOf(lending.tolva.engine, LOOPBACK_ACCOUNT);
  const { signal } = new AbortController();
  const add = { tool: 'add_note', input: { text: 'Of the owner' }, signal };
  await callTool(owner, 'notes', add);
  const read = (guest: Guest) => write('', { guest, tool: 'mcp__notes__read_notes' });
  const [seen, seenByBen] = [await read(lending.guest), await read(ben)];
  expect(seen).toMatch(/^program \d+\nchild \d+$/);
  expect(seenByBen).toMatch(/^program \d+\nchild \d+$/);
  expect(seenByBen).not.toBe(seen);
  expect(await read(lending.guest)).toBe(seen);
});

test('the calls of a guest to one program run one after the other', async () => {
  const { model } = lending;
  const calls = ['.', 'shop'].map((path) => toolCall('mcp__files__count_calls', { path }));
  await lending.ask('Count', { calls }, { text: 'Done.' });
  const results = model.requests
    .at(-1)
    ?.messages.slice(-2)
    .map(({ content }) => content);
  expect(results).toEqual(['At the same time: 1', 'At the same time: 1']);
});

test.each([
  ['May.md', '~/git/shop', false],
  ['May.md', null, true],
  ['~/git/June.md', '~/git/shop', true],
])(
  'a yes to write %s holds after the guest has opened %s there: %s',
  async (path, folder, holds) => {
    const stricter = await lending.invite(getTerms('ask_before_changes'));
    await lending.redeem(stricter, lending.guest, 'stricter');
    expect(await writeByProgram(path)).toBe('asked');
    if (folder)
      expect(await write(folder, { tool: 'mcp__files__open_folder' })).toBe('It is open.');
    await answer('allow');
    const written = ['~/git', '~/git/shop'].some((one) =>
      existsSync(join(at(one), basename(path))),
    );
    expect(written).toBe(holds);
  },
);

test('a lent program that its owner lets work elsewhere is lent no more', async () => {
  const read = () => write('~/git/shop', { tool: 'mcp__files__read_file' });
  expect(await read()).toBe('src');
  workOn('~/site');
  expect(await read()).toContain('There is no tool');
  workOn('~/git', { DATABASE: 'shop' });
  expect(await read()).toContain('There is no tool');
  workOn('~/git');
  expect(await read()).toBe('src');

  expect(await writeByProgram('~/git/shop/June.md')).toBe('asked');
  workOn('~/git', { DATABASE: 'shop' });
  await answer('allow');
  expect(existsSync(at('~/git/shop/June.md'))).toBe(false);
});

test('a lent program may get a new password from the vault, but not the address of other data', async () => {
  const owner = workspaceOf(lending.tolva.engine, LOOPBACK_ACCOUNT);
  const value = 'postgres://ann:kite-77@test.example/shop';
  const id = addSecret(owner, { kind: 'secret', name: 'Shop', value, facts: { bots: 'all' } });
  workOn('~/git', { DATABASE: `vault:${id}` });
  await lending.redeem((await lend()).invite, lending.guest, 'again');
  const read = () => write('~/git/shop', { tool: 'mcp__files__read_file' });
  // Earlier versions left out what is in the vault.
  lending.tolva.engine.db.run(
    "UPDATE botInvites SET record = json_set(record, '$.computer.appSetups.files', ?)",
    hashOf(JSON.stringify(findServer(owner, 'files').setup)),
  );
  expect(await read()).toBe('src');
  changeSecret(owner, 'secret', id, { value: value.replace('77', '78') });
  expect(await read()).toBe('src');
  changeSecret(owner, 'secret', id, { value: value.replace('test', 'live') });
  expect(await read()).toContain('There is no tool');
});

test('an invitation of an earlier version keeps a program whose setup is lost for a time', async () => {
  const { db } = lending.tolva.engine;
  db.run("UPDATE botInvites SET record = json_remove(record, '$.computer.appSetups')");
  const owner = workspaceOf(lending.tolva.engine, LOOPBACK_ACCOUNT);
  const { setup } = findServer(owner, 'files');
  const read = () => write('~/git/shop', { tool: 'mcp__files__read_file' });
  saveSealed(owner, 'files', 'setup', null);
  expect(await read()).toContain('There is no tool');
  saveSealed(owner, 'files', 'setup', setup);
  expect(await read()).toBe('src');
});

async function endAccess(
  side: Pick<Guest, 'call'>,
  getNextInvite: () => Promise<typeof firstInvite>,
) {
  await side.call('POST', `/api/bot-invites/grants/${grantId}/revoke`, {});
  await lending.redeem(await getNextInvite(), lending.guest, 'again');
}

test.each([
  ['with the loan', () => endAccess(lending.tolva, async () => (await lend()).invite)],
  ['when the guest leaves', () => endAccess(lending.guest, async () => firstInvite)],
  [
    'with the time of the access',
    async () => {
      lending.tolva.engine.db.run('UPDATE grants SET endsAt = 1 WHERE id = ?', `${grantId}`);
      await lending.tolva.call('POST', `/api/leases/${grantId}/extend`, { add_days: 5 });
    },
  ],
])('a yes to a folder ends %s', async (_, endAndRenew) => {
  expect(await write('~/git/shop/a.js')).toBe('asked');
  await answer('allow');
  expect(await write('~/git/shop/a.js')).toContain('is written');
  await endAndRenew();
  expect(await write('~/git/shop/a.js')).toBe('asked');
});

const endByGuest = (action: string) =>
  lending.guest.call('POST', `/api/bot-invites/grants/${grantId}/${action}`, {});

test.each([[], ['pause'], ['revoke']])(
  'a guest does not go back from a stricter invitation to an earlier one (%s)',
  async (...actions) => {
    expect(await write('~/site/May.txt')).toBe('asked');
    await answer('allow');
    expect(await write('~/site/June.txt')).toContain('is written');
    const stricter = await lending.invite(getTerms('ask_before_changes'));
    await lending.redeem(stricter, lending.guest, 'stricter');
    expect(await write('~/site/July.txt')).toBe('asked');
    for (const action of actions) await endByGuest(action);
    await lending.redeem(firstInvite, lending.guest, 'once more');
    expect(await write('~/site/August.txt')).toBe('asked');
  },
);

/** Lets the guest's bot write after something else has happened during its answer. */
async function writeAfter(path: string, tool: string, happen: () => unknown): Promise<boolean> {
  const { model, guest } = lending;
  const calls = [toolCall(tool, { path: at(path), content: 'run()' })];
  let answerNow = () => {};
  const after = new Promise<void>((resolve) => {
    answerNow = resolve;
  });
  model.replies = [{ calls, after }, { text: 'Done.' }];
  const count = model.requests.length;
  await lending.send(`Write ${path}`, guest);
  await lending.waitForRequests(count + 1);
  await happen();
  answerNow();
  await lending.readMessages(guest);
  return existsSync(at(path));
}

test.each(['write', 'mcp__files__write_file'])(
  'a bot that is answering gets no more than is lent by now (%s)',
  async (tool) => {
    expect(await write('~/git/shop/a.js', { tool })).toBe('asked');
    await answer('allow');
    expect(await writeAfter('~/git/shop/b.js', tool, () => {})).toBe(true);
    const replaceAccess = async () => {
      const stricter = await lending.invite(getTerms('ask_before_changes'));
      await lending.redeem(stricter, lending.guest, 'stricter');
    };
    expect(await writeAfter('~/git/shop/c.js', tool, replaceAccess)).toBe(false);
  },
);

test('a bot that is answering cannot use a program that works elsewhere by now', async () => {
  const tool = 'mcp__files__write_file';
  expect(await write('~/git/shop/a.js', { tool })).toBe('asked');
  await answer('allow');
  const isWritten = await writeAfter('~/site/b.js', tool, () => workOn('~/site'));
  expect(isWritten).toBe(false);
});
