/*
 * Tests permanent deletion of a bot through the API of a fresh engine, then looks into its
 * database, files folder and event stream for what is left. The helpers act on the shared variable
 * bot, which is set before each test and which one test points at the main bot. Deletion needs an
 * archived, idle bot and its exact name, so the tests archive first and then vary one condition at
 * a time.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { normalizeBot } from '../../../src/engine/records/bot';
import { TestEngine } from '../../testEngine';
import { listWorkspaceTables } from '../../workspaces/backup/snapshot';
import type { Run } from '../../workspaces/routines/routines';
import { createRoutineCheck } from '../routineRuns/routineScheduler';

let tolva: TestEngine;
let bot: { id: string; threadId: string; name: string };
beforeEach(async () => {
  tolva = await TestEngine.start();
  const { bots } = (await tolva.call<{ bots: (typeof bot)[] }>('GET', '/api/bots')).body;
  // Takes the second bot in the list, since the main bot can be neither archived nor deleted.
  bot = bots[1] as typeof bot;
});
afterEach(() => tolva.remove());

const archive = (hidden: boolean) => tolva.call('PATCH', `/api/bots/${bot.id}`, { hidden });
/**
 * The default name is read from bot at the time of the call. Passing undefined also selects it,
 * which the table of refusals below relies on.
 */
const deletePermanently = (
  confirmName = bot.name,
  headers = { 'x-tolva-delete-confirm': '2-step' },
) =>
  tolva.call(
    'POST',
    `/api/tolva-bots/${bot.id}/delete-permanently`,
    { acknowledgedIrreversible: true, confirmName },
    headers,
  );
/**
 * The text doubles as the sendId, so texts sent within one test should differ.
 */
const ask = async (text: string) => {
  const { id, threadId } = bot;
  const message = { text, threadId, sendId: text };
  await tolva.call('POST', `/api/bots/${id}/messages`, message);
  return (await tolva.waitUntilIdle(threadId)).at(-1);
};
/**
 * UTC has no clock changes, so two runs of this schedule are exactly 24 hours apart.
 */
const daily = { type: 'cron', expression: '0 3 * * *', timeZone: 'UTC' };
const plan = async () => {
  const fields = {
    name: 'Nightly',
    prompt: 'table',
    botId: bot.id,
    enabled: true,
    schedule: daily,
  };
  return (
    await tolva.call<{ routine: { id: string; nextRunAt: number } }>(
      'POST',
      '/api/routines',
      fields,
    )
  ).body.routine;
};
const routines = async () =>
  (
    await tolva.call<{ routines: { nextRunAt: number | null }[]; runs: Run[] }>(
      'GET',
      '/api/routines',
    )
  ).body;

/** Returns the tables that contain a word, to check that a deleted bot leaves nothing behind. */
function findTablesWith(word: string): string[] {
  const { db } = tolva.engine;
  // Searches whole rows as JSON, so an id or word is also found inside a stored record and not
  // just in a column of its own.
  return listWorkspaceTables(db).filter((table) =>
    db.all(`SELECT * FROM "${table}"`).some((row) => JSON.stringify(row).includes(word)),
  );
}

test('deleting a bot removes all its data, and keeps what other bots also use', async () => {
  // This picture is later shown by the main bot too, while the file made next stays with the
  // deleted bot alone. The pair covers both outcomes for files.
  const shared = await ask('image');
  await ask('file');
  await ask('Remember the word marmalade');
  const routine = await plan();
  // Started by hand to get a row in runs that names the bot. The run goes on after the request
  // returns, hence the polling for its status.
  await tolva.call('POST', `/api/routines/${routine.id}/run`, {});
  await expect.poll(async () => (await routines()).runs[0]?.status).toBe('completed');
  const note = { path: 'memory/jam.md', text: 'marmalade' };
  await tolva.call('PUT', `/api/bots/${bot.id}/memory/file`, note);
  const main = await tolva.mainBot();
  // Shared with both bots, so deletion has to take one id out of the list and keep the secret
  // itself.
  const secret = { name: 'Key', value: 'x', bots: [bot.id, main.id] };
  await tolva.call('POST', '/api/vault/secrets', secret);
  const caps = { stops: 'everything', server: {}, bots: { [bot.id]: { dailyTokens: 5 } } };
  await tolva.call('PUT', '/api/usage/caps', caps);
  const [picture] = shared?.attachments ?? [];
  const say = { do: 'say', botId: main.id, message: { text: 'Look', attachments: [picture] } };
  await tolva.call('POST', '/__control', say);
  // Proves that the data exists before deletion. Otherwise the empty results further down could
  // pass without anything having been removed.
  expect(findTablesWith(bot.id)).toEqual(
    expect.arrayContaining(['files', 'runs', 'secrets', 'spendRules']),
  );
  expect(findTablesWith('marmalade')).toEqual(expect.arrayContaining(['messages', 'notes']));

  // Opened before the deletion so that its events arrive on this stream.
  const stream = await tolva.stream();
  await archive(true);
  expect((await deletePermanently()).status).toBe(200);
  expect(findTablesWith(bot.id)).toEqual([]);
  expect(findTablesWith('marmalade')).toEqual([]);
  // Asks the full-text index directly, to catch a word that could still be found after its message
  // is gone.
  const index = "SELECT COUNT(*) AS count FROM messageIndex WHERE messageIndex MATCH 'marmalade'";
  expect(tolva.engine.db.first(index)).toEqual({ count: 0 });
  // The one remaining file is the picture that the main bot's message still shows.
  expect(readdirSync(join(tolva.folder, 'files'))).toHaveLength(1);
  const { body } = await tolva.call<{ secrets: object[] }>('GET', '/api/vault');
  expect(body.secrets).toMatchObject([{ name: 'Key', bots: [main.id] }]);
  await stream.next(({ kind }) => kind === 'routine.deleted');
  // Archived bots are in none of the lists, but open pages are still notified when one is
  // deleted.
  await stream.next((frame) => normalizeBot(frame.bot)?.movedAway === true);
  stream.close();
});

// Columns: title, preparation, typed name, expected status and code. The first case leaves the
// name undefined, so the correct one is sent and the missing archiving is the sole reason for the
// refusal.
test.each([
  ['a bot that is not archived', async () => {}, undefined, 409, 'bot_must_be_archived_first'],
  [
    'a bot if its name is typed in lower case',
    () => archive(true),
    'mira',
    400,
    'confirm_name_mismatch',
  ],
  [
    'a bot if its name is typed with an extra space',
    () => archive(true),
    'Mira ',
    400,
    'confirm_name_mismatch',
  ],
])('refuses to delete %s', async (_, prepare, name, status, code) => {
  await prepare();
  expect(await deletePermanently(name)).toMatchObject({ status, body: { code } });
  // A refusal must leave the bot working. In the last two cases it is archived by now and still
  // answers.
  expect((await ask('table'))?.text).toContain('|');
});

test('a bot that is answering can be deleted only after it has stopped', async () => {
  const message = { text: 'slow', threadId: bot.threadId, sendId: 's' };
  await tolva.call('POST', `/api/bots/${bot.id}/messages`, message);
  // Archiving is possible during an answer; deletion is what has to wait.
  await archive(true);
  expect(await deletePermanently()).toMatchObject({ status: 409, body: { code: 'bot_busy' } });
  tolva.engine.turns.get(bot.threadId)?.stop();
  expect((await deletePermanently()).status).toBe(200);
  // A second deletion finds no bot and gets 404, not another success.
  expect(await deletePermanently()).toMatchObject({ status: 404, body: { code: 'bot_not_found' } });
});

test('the main bot can be neither archived nor deleted', async () => {
  // Points the helpers at the main bot and sets its name, so the confirmation matches and the
  // refusal comes from the protection itself.
  bot = { ...bot, ...(await tolva.mainBot()), name: 'Tolva' };
  const body = { code: 'default_bot_protected' };
  expect(await archive(true)).toMatchObject({ status: 400, body });
  expect(await deletePermanently()).toMatchObject({ status: 400, body });
});

test('the routines of an archived bot pause, and continue after it is restored', async () => {
  const { nextRunAt } = await plan();
  await archive(true);
  // Archiving leaves the routine's own switch on and clears just the next run, so restoring can
  // tell it from a routine that the user switched off.
  expect((await routines()).routines).toMatchObject([{ enabled: true, nextRunAt: null }]);
  // Moves the clock to one second after the planned run. The check that follows therefore meets a
  // due time that passed while the bot was archived.
  tolva.engine.clock.advance(nextRunAt - tolva.engine.clock.now() + 1000);
  createRoutineCheck(tolva.engine)();
  await archive(false);
  const { routines: back, runs } = await routines();
  // The missed run is skipped, not made up for: the next one is a day later, and the list of runs
  // stays empty.
  expect(back[0]?.nextRunAt).toBe(nextRunAt + 24 * 3600_000);
  expect(runs).toEqual([]);
});
