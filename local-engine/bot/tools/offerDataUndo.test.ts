/*
 * Checks that what a bot changes in its tables during one answer can be taken back with a single
 * Undo. Each test starts with a new engine, scripted model and set of tables, held in variables
 * that the helpers share. `runStatements` queues the model's replies before it sends a message,
 * `cards` then finds what the turn has posted, and `undo` sends the request id of such a card back
 * to the engine. Statements given to `sql` skip the model and serve to prepare and inspect the
 * tables.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { TestModel, toolCall } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { runSql } from '../../workspaces/data/botData';
import { listUndoCopies } from '../../workspaces/data/botTables';

let tolva: TestEngine;
let model: TestModel;
let bot: { id: string; threadId: string };
const getWorkspace = () => workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
const sql = (text: string) => runSql(getWorkspace(), bot.id, text, 100);
/**
 * Each row is an array that becomes text with commas, so two rows read as "Ann,30 Bo,40". An empty
 * table gives ''.
 */
async function read(table: string): Promise<string> {
  const result = await sql(`SELECT * FROM "${table}" ORDER BY 1`);
  return 'rows' in result ? result.rows.join(' ') : '';
}
/** Lets the bot run these SQL statements in one turn. */
async function runStatements(...statements: string[]): Promise<void> {
  const calls = statements.map((text) => toolCall('data_sql', { sql: text }));
  // Each statement gets a reply of its own, so the calls run one after the other. Two statements
  // need three replies, because the text without a call ends the turn.
  model.replies = [...calls.map((call) => ({ calls: [call] })), { text: 'Done.' }];
  await tolva.ask(`Do it ${Math.random()}`);
}
const cards = async () => (await tolva.messages()).filter(({ card }) => card?.autoApplied);
/**
 * The default -1 takes the newest card. The cards are read again for each Undo.
 */
const undo = async (place = -1) => {
  const requestId = (await cards()).at(place)?.card?.requestId;
  return (await tolva.call('POST', `/api/threads/${bot.threadId}/undo`, { requestId })).status;
};

beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  bot = await tolva.mainBot();
  await tolva.connectModel(model, 'large');
  await sql('CREATE TABLE friends (name TEXT PRIMARY KEY, age INTEGER)');
  await sql('CREATE INDEX ages ON friends (age)');
  await sql("INSERT INTO friends VALUES ('Ann', 30), ('Bo', 40)");
  // Where foreign keys are enforced, deleting Ann also deletes her note, and so does INSERT OR
  // REPLACE, which removes the old row first. A change to one table can thus reach the other.
  await sql('CREATE TABLE notes (text REFERENCES friends ON DELETE CASCADE)');
  await sql("INSERT INTO notes VALUES ('Ann')");
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

test.each([
  ['dropped', ['DROP TABLE notes', 'DROP TABLE friends']],
  ['emptied', ['DELETE FROM friends']],
  ['changed', ['UPDATE friends SET age = 1', "INSERT INTO friends VALUES ('Cy', 5)"]],
  ['replaced', ["INSERT OR REPLACE INTO friends VALUES ('Ann', 99)"]],
  ['renamed', ['ALTER TABLE friends RENAME TO foes']],
])('one Undo restores all tables that an answer has %s', async (_, statements) => {
  await runStatements(...statements);
  // Two statements still make one card, because the second change updates the card of the same
  // turn.
  expect(await cards()).toHaveLength(1);
  // The model reads of the change after the result of the call that made it.
  const messages = model.requests.at(-1)?.messages ?? [];
  const following = messages.slice(messages.findIndex(({ role }) => role === 'tool')).slice(0, 3);
  expect(following).toMatchObject([
    { role: 'tool' },
    { role: 'assistant' },
    { role: 'user', content: '[This is done: Data was changed or removed.]' },
  ]);
  const steps = (await tolva.messages()).flatMap(({ tool }) => tool?.name ?? []);
  expect(new Set(steps)).toEqual(new Set(['data_change']));
  // A doubled press must neither fail nor restore the tables twice.
  expect(await Promise.all([undo(), undo()])).toEqual([200, 200]);
  expect([await read('friends'), await read('notes')]).toEqual(['Ann,30 Bo,40', 'Ann']);
  // Creating the index again fails only if Undo has brought it back along with the rows.
  await expect(sql('CREATE INDEX ages ON friends (age)')).rejects.toThrow('exists');
  expect(await undo()).toBe(200);
  expect(listUndoCopies(getWorkspace(), bot.id)).toEqual([]);
});

test('a change that was still running when the user stopped the bot can be undone', async () => {
  const count = 'WITH RECURSIVE c(x) AS (SELECT 1 UNION ALL SELECT x + 1 FROM c LIMIT 3000000)';
  // Counting to 3,000,000 keeps the DELETE busy long enough to be interrupted. The count is above
  // 0, so the condition holds for every note.
  const slow = `DELETE FROM notes WHERE (SELECT * FROM (${count} SELECT COUNT(*) FROM c)) > 0`;
  model.replies = [{ calls: [toolCall('data_sql', { sql: slow })] }];
  await tolva.send('Delete the notes');
  // The step appears a little before its call begins.
  const isRunning = () => tolva.engine.db.first('SELECT 1 FROM turns WHERE call IS NOT NULL');
  await expect.poll(isRunning, { interval: 5 }).toBeTruthy();
  await tolva.call('POST', `/api/bots/${bot.id}/interrupt`, { threadId: bot.threadId });
  await expect.poll(cards, { timeout: 20_000 }).toHaveLength(1);
  // The array is evaluated from left to right, so the notes are read before and after the Undo.
  expect([await read('notes'), await undo(), await read('notes')]).toEqual(['', 200, 'Ann']);
});

test('adding rows and tables creates no Undo card', async () => {
  // This matches no row, and the words "Delete" and "drop" below stand inside a value. Only a real
  // loss of data may create a card.
  const deleteNothing = "DELETE FROM friends WHERE name = 'Nobody'";
  await runStatements(
    "INSERT INTO friends VALUES ('Delete Smith; drop', 5)",
    'CREATE TABLE more (a)',
    deleteNothing,
  );
  expect(await cards()).toEqual([]);
});

test('undoing an earlier answer keeps the rows that were added later', async () => {
  await runStatements("DELETE FROM friends WHERE name = 'Bo'");
  await runStatements("INSERT INTO friends VALUES ('Cy', 50)", "INSERT INTO notes VALUES ('Cy')");
  // The second answer only added rows and has no card, so this undoes the first. Bo returns to
  // "friends", while the later state with Cy is kept as "friends 2".
  await undo();
  expect(await read('friends')).toBe('Ann,30 Bo,40');
  expect(await read('friends 2')).toBe('Ann,30 Cy,50');
  expect(await read('notes')).toBe('Ann Cy');
});

test('a change is kept even if the copy of the earlier tables cannot be removed', async () => {
  vi.spyOn(tolva.engine.files, 'remove').mockRejectedValueOnce(new Error('busy'));
  const log = vi.spyOn(console, 'error').mockReturnValue();
  await sql("INSERT INTO friends VALUES ('Cy', 5)");
  expect(await read('friends')).toBe('Ann,30 Bo,40 Cy,5');
  expect(log).toHaveBeenCalledOnce();
  vi.restoreAllMocks();
});

test('Undo runs no other statements that an edited backup has put into the tables', async () => {
  const room = `CREATE TABLE plans (name /*${' '.repeat(50)}*/)`;
  await sql(room);
  await runStatements('DROP TABLE plans');
  const [copy] = listUndoCopies(getWorkspace(), bot.id);
  const path = getWorkspace().files.pathOf(copy?.id ?? '');
  // The new text is padded from 55 to the 80 characters of the old one, so that nothing in the
  // database file moves. The final "--" turns the padding into a comment.
  const edited = 'CREATE TABLE plans (name); CREATE TABLE more (name); --'.padEnd(room.length);
  // With latin1, each byte becomes one character and back, which leaves the rest of the binary
  // file intact.
  writeFileSync(path, readFileSync(path, 'latin1').replace(room, edited), 'latin1');
  expect(await undo()).toBe(422);
  await expect(read('more')).rejects.toThrow('no such table');
});
