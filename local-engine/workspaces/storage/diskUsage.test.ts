/*
 * Checks how the measured disk usage is divided among accounts and categories, by inserting bulky
 * rows directly into the database of one engine. Both tests share that engine, so rows from the
 * first are still there in the second.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { findOrCreateAccount } from '../../people/accounts';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { measureDiskUsage } from './diskUsage';

let tolva: TestEngine;
beforeAll(async () => {
  tolva = await TestEngine.start();
});
afterAll(() => tolva.remove());

test('two accounts with the same content share a large database equally', async () => {
  const { engine } = tolva;
  const accounts = ['ada', 'bob'].map((name) => findOrCreateAccount(engine, `${name}@example.org`));
  for (const id of accounts) {
    // Adds 15,000 rows per account with a `botId` of 230 bytes, about 3.4 MB. Together the rows
    // exceed one step of 10,000, so the table is read in several ranges.
    engine.db.run(
      `WITH RECURSIVE numbers (number) AS (
          SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < 15000)
        INSERT INTO usage (accountId, botId, threadId, at, instanceId, model, input, output, cachedInput)
          SELECT ?, ?, 'thread', number, 'provider', 'model', 1, 1, 0 FROM numbers`,
      id,
      'a bot with a long name '.repeat(10),
    );
  }
  const sizes = accounts.map(async (id) => {
    const { categories } = await measureDiskUsage(workspaceOf(engine, id));
    return categories.find(({ kind }) => kind === 'settings_and_state')?.bytes ?? 0;
  });
  const [ada = 0, bob = 0] = await Promise.all(sizes);
  expect(ada).toBeGreaterThan(1_000_000);
  // The two shares may differ by less than 0.005 from a ratio of 1.
  expect(ada / bob).toBeCloseTo(1, 2);
});

test('imported chats count as conversations', async () => {
  const { engine } = tolva;
  const { threadId } = await tolva.mainBot();
  const text = 'a long letter '.repeat(200_000);
  // The `seq` is far below zero, and the message must still be counted. Its text has 2.8 million
  // ASCII characters, so its length equals its bytes.
  engine.db.run(
    'INSERT INTO messages (seq, id, accountId, threadId, at, record) VALUES (?, ?, ?, ?, ?, ?)',
    ...[-100_000_000, 'letter', LOOPBACK_ACCOUNT, threadId, 1, JSON.stringify({ text })],
  );
  const { categories } = await measureDiskUsage(workspaceOf(engine, LOOPBACK_ACCOUNT));
  const conversations = categories.find(({ kind }) => kind === 'conversations');
  expect(conversations?.bytes).toBeGreaterThanOrEqual(text.length);
});
