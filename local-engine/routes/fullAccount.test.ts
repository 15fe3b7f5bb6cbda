/*
 * Checks that the engine stays responsive with a very full account. The account is filled once for
 * all tests, because that is the costly part. Each listed path is then requested while
 * `expectOthersAnswered` watches over the engine, and a backup is taken under `expectSinglePass`.
 */
import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { expectOthersAnswered, expectSinglePass } from '../../src/engine/testSpeed';
import { workspaceOf } from '../context';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { TestEngine } from '../testEngine';
import { takeSnapshot } from '../workspaces/backup/snapshot';

const [ROOMS, THREADS, REQUESTS, LONG_NOTES] = [5000, 40_000, 10_000, 200];
let tolva: TestEngine;
let botId: string;

/** Fills the account by SQL, which is much faster than by requests. `n` counts the rows. */
function fillAccount(): void {
  const { db } = tolva.engine;
  // The recursive query counts from 1 to `count`, and `row` is evaluated for each number. With
  // `'chat' || n` the ids become `chat1`, `chat2` and so on.
  const add = (count: number, table: string, row: string) =>
    db.exec(`INSERT INTO ${table} WITH RECURSIVE numbers (n) AS
      (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${count}) SELECT ${row} FROM numbers`);
  const thread = 'threads (id, accountId, botId, title, createdAt, updatedAt, record)';
  db.transaction(() => {
    add(
      THREADS,
      thread,
      `'chat' || n, '${LOOPBACK_ACCOUNT}', '${botId}', 'Chat ' || n, n, n, '{}'`,
    );
    add(
      REQUESTS,
      'requests (messageId, id, accountId, botId, threadId, kind, state)',
      `'ask' || n, 'ask' || n, '${LOOPBACK_ACCOUNT}', '${botId}', 'chat' || n, 'question', 'open'`,
    );
    // 100,000 zero bytes make 200,000 hex digits, so the 200 notes hold 40 million characters for
    // the memory search to go through.
    const text = 'hex(zeroblob(100000))';
    add(LONG_NOTES, 'notes (botId, path, text, modifiedAt)', `'${botId}', n || '.md', ${text}, n`);
    // A room consists of rows in four tables that share a number: account `room7`, thread `talk7`,
    // the room record and the membership of its owner. The names must stay in step, or the rows no
    // longer belong together.
    add(ROOMS, 'accounts (id, createdAt)', "'room' || n, n");
    add(ROOMS, thread, "'talk' || n, 'room' || n, NULL, 'Room', n, n, '{}'");
    const settings = { title: 'Room', kind: 'project_group', tier: 'team_office', capUsd: null };
    add(
      ROOMS,
      'rooms (id, ownerId, threadId, record)',
      `'room' || n, '${LOOPBACK_ACCOUNT}', 'talk' || n, '${JSON.stringify(settings)}'`,
    );
    add(ROOMS, 'members (home, person, role)', `'room' || n, '${LOOPBACK_ACCOUNT}', 'owner'`);
  });
}

beforeAll(async () => {
  tolva = await TestEngine.start();
  // The id has to be known before filling, as the threads, requests and notes are added under this
  // bot.
  botId = (await tolva.mainBot()).id;
  fillAccount();
});
afterAll(() => tolva.remove());

test.each([
  '/rooms',
  '/rooms/directory?q=nobody',
  '/inbox/count',
  '/bots?messages=1',
  '/bots/:id/threads',
  '/bots/:id/threads?q=chat',
  '/tolva-search?q=chat',
  '/tolva-search?scope=memory&q=nowhere',
])(
  'a full account opens %s without blocking the engine',
  async (path) => {
    await expectOthersAnswered(async () => {
      const answer = await tolva.call('GET', `/api${path.replace(':id', botId)}`);
      expect(answer).toMatchObject({ status: 200 });
    });
  },
  60_000,
);

test('a backup reads no table again for each room that it leaves out', async () => {
  const folder = mkdtempSync(join(tolva.engine.settings.dataFolder, 'backup-'));
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // The 5000 rooms are what would show a repeated read: one more pass for each of them would add
  // up.
  await expectSinglePass(() => takeSnapshot(w, folder));
}, 60_000);
