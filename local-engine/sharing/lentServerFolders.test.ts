/*
 * Runs a guest's file calls against a lending engine and an SSH host, to show that a folder lent
 * on the server never opens the folder of the same name on the owner's computer. Helpers script
 * the model to make one tool call, then look at what it got back and at the files on both sides.
 * One setup serves the whole suite, so tests run in order and have to leave the server, the bot
 * and the diaries as later ones expect them.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { migrations } from '../base/database/migrations';
import { SshHost } from '../integrations/computers/testing/sshHost';
import { toolCall } from '../integrations/models/testModel';
import type { MessageRecord } from '../wire';
import { Lending } from './testSharing';

// `~/git` on a server is lent. Its shell loads `~/.profile`, a link to a file there. The owner's own
// computer has a folder with the same name.

let lending: Lending;
let host: SshHost;
/**
 * The last segment is the id of the server, which the migration test takes from here.
 */
let serverPath: string;
let home: string;
beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
  // On POSIX systems `homedir()` reads HOME, so the owner's `~` is this temporary folder and not
  // the real home of whoever runs the tests.
  vi.stubEnv('HOME', home);
  mkdirSync(join(home, 'git'));
  writeFileSync(join(home, 'git/diary.txt'), 'Of this computer');
  [lending, host] = await Promise.all([Lending.start(), SshHost.start()]);
  const { tolva, botId } = lending;
  const path = '/api/tolva-vps/servers';
  const { server } = (await tolva.call<{ server: { id: string } }>('POST', path, host.fields)).body;
  serverPath = `${path}/${server.id}`;
  // The first test call only learns the fingerprint of the host key; the second sends it back as
  // trusted.
  const { hostKeyFingerprint } = (await tolva.call('POST', `${serverPath}/test`, {})).body;
  await tolva.call('POST', `${serverPath}/test`, { trustHostKey: true, hostKeyFingerprint });
  await tolva.call('PATCH', `/api/bots/${botId}`, { computer: 'cloud' });
  for (const [name, text] of [
    ['git/linked/profile', '# Made by Ann'],
    ['git/shop/index.html', '# Made by Ann'],
    ['git/diary.txt', 'Of the server'],
  ] as const) {
    mkdirSync(dirname(join(host.folder, name)), { recursive: true });
    writeFileSync(join(host.folder, name), text);
  }
  // Whoever writes the lent file `git/linked/profile` also changes what the login shell loads
  // through this link.
  symlinkSync(join(host.folder, 'git/linked/profile'), join(host.folder, '.profile'));
  await lend(['~/git']);
});
afterAll(async () => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
  await lending.remove();
  await host.remove();
});

async function lend(folders: string[]) {
  const invite = await lending.invite({
    capability_overrides: {
      allow_owner_bridge: true,
      computer_scopes: {
        files: { enabled: true, access: 'read_write', folders },
        approval_mode: 'trusted',
      },
    },
  });
  await lending.redeem(invite, lending.guest, String(invite.code));
}

/**
 * Old replies are dropped first, so that each call starts with its own two: the tool call, then
 * the closing text.
 */
const call = (name: string, input: Record<string, string>) => {
  lending.model.replies = [];
  return lending.ask('Go on', { calls: [toolCall(name, input)] }, { text: 'Done.' });
};
const write = (path: string) => call('write', { path, content: 'Roses' });
/**
 * After a tool call, the last message of the newest request is the result that the model was
 * given.
 */
const lastResult = () => lending.model.requests.at(-1)?.messages.at(-1)?.content;

/** Answers the newest question to the owner. */
async function agree() {
  type Row = MessageRecord & { origin: { threadId: string } };
  const { rows } = (await lending.tolva.call<{ rows: Row[] }>('GET', '/api/inbox')).body;
  const { card, origin } = rows.find((row) => row.card) as Row;
  const answer = { requestId: card?.requestId, behavior: 'allow' };
  await lending.tolva.call('POST', `/api/threads/${origin.threadId}/respond`, answer);
  await lending.readMessages();
}
const readFile = (name: string) => readFileSync(join(host.folder, name), 'utf8');

test('on a server, a file to which a link of a program leads is closed', async () => {
  await write('~/git/linked/profile');
  expect(lastResult()).toContain('closed');
  expect(readFile('git/linked/profile')).toBe('# Made by Ann');
});

test('on a server, a guest writes after a yes', async () => {
  await write('~/git/shop/index.html');
  // The write waits for the owner, so the old text is still there. After the yes, a second write
  // needs no new question.
  expect(readFile('git/shop/index.html')).toBe('# Made by Ann');
  await agree();
  expect(readFile('git/shop/index.html')).toBe('Roses');
  expect((await write('~/git/shop/new.html'))?.text).toBe('Done.');
  expect(readFile('git/shop/new.html')).toBe('Roses');
});

/** Reads a file that exists on both computers. Returns its text, or what the guest is told instead. */
async function readDiary() {
  // Without “Done.” the turn ended before the second scripted reply, so the answer itself holds
  // what the guest is told.
  const answer = await call('read', { path: '~/git/diary.txt' });
  return answer?.text === 'Done.' ? lastResult() : answer?.text;
}
const workOn = (computer: string | null) =>
  lending.tolva.call('PATCH', `/api/bots/${lending.botId}`, { computer });
const changeServer = (action: string) => lending.tolva.call('POST', `${serverPath}/${action}`, {});
const editServer = (username: string) =>
  lending.tolva.call('POST', serverPath, { ...host.fields, username });

/** Invitations from earlier versions do not tell to which computer their folders belong. */
const forgetServer = () =>
  lending.tolva.engine.db.run(
    "UPDATE botInvites SET record = json_remove(record, '$.computer.serverId')",
  );

test.each<[when: string, leave: () => Promise<unknown>, comeBack: () => Promise<unknown>]>([
  ['its server is archived', () => changeServer('archive'), () => changeServer('restore')],
  ['its server has another address', () => editServer('root'), () => editServer('ann')],
  ['the bot works in its own browser', () => workOn(null), () => workOn('cloud')],
  [
    'the bot has left the server after an old invitation was used there',
    async () => {
      // The order matters: the old invitation has to be used while the bot is still on the server,
      // and only then does the bot leave.
      forgetServer();
      await readDiary();
      await workOn('local');
    },
    () => workOn('cloud'),
  ],
])('a folder on a server opens none on the own computer when %s', async (_, leave, comeBack) => {
  await leave();
  expect(await readDiary()).toContain('is on another computer');
  await write('~/git/diary.txt');
  expect(readFileSync(join(home, 'git/diary.txt'), 'utf8')).toBe('Of this computer');
  // The next case starts from the state that this restores.
  await comeBack();
  expect(await readDiary()).toBe('Of the server');
});

test('earlier versions named a server by its id', async () => {
  const { db } = lending.tolva.engine;
  const id = JSON.stringify(basename(serverPath));
  db.run(
    'UPDATE botInvites SET record = replace(record, ?, ?)',
    `"ann@127.0.0.1:${host.port}"`,
    id,
  );
  // A second server with the same user and port but another host shows that each folder gets the
  // address of its own server.
  db.run(`INSERT INTO sshServers SELECT 'other', accountId, json_set(record, '$.host', 'other.example')
    FROM sshServers LIMIT 1`);
  const folders = `[{ "path": "/a", "serverId": ${id} }, { "path": "/b", "serverId": "other" }]`;
  db.run("UPDATE grants SET record = json_set(record, '$.folders', json(?))", folders);
  expect(await readDiary()).toContain('is on another computer');
  // The migration is found by words in its SQL, so this test fails if they are changed there.
  db.exec(migrations.find((sql) => sql.includes('belong to the address of their server')) ?? '');
  expect(await readDiary()).toBe('Of the server');
  const [grant] = db.all<{ record: string }>('SELECT record FROM grants');
  expect(JSON.parse(grant?.record ?? '').folders).toEqual([
    { path: '/a', serverId: `ann@127.0.0.1:${host.port}` },
    { path: '/b', serverId: `ann@other.example:${host.port}` },
  ]);
  // Later tests expect a single server.
  db.run("DELETE FROM sshServers WHERE id = 'other'");
});

test('a yes of the owner holds on the computer on which the bot asked', async () => {
  // No folder is lent here, so the first read ends in a question, which `agree` answers.
  await lend([]);
  await readDiary();
  await agree();
  expect(await readDiary()).toBe('Of the server');
  await write('~/git/diary.txt');
  // The bot moves before the yes to its write arrives. Neither diary changes, and the same path on
  // the own computer needs its own yes.
  await workOn(null);
  await agree();
  expect(readFileSync(join(home, 'git/diary.txt'), 'utf8')).toBe('Of this computer');
  expect(await readDiary()).toContain('asked the owner');
  await workOn('cloud');
  expect(await readDiary()).toBe('Of the server');
});
